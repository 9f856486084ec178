// What is heard while drawing. OpenAL plays into memory.
#define AL_ALEXT_PROTOTYPES
#include <AL/alext.h>

#include <QDataStream>

#include "services/audio/audio_listener.h"
#include "services/desktop/desktop.h"
#include "tests/app/application_stage.h"
#include "ui/canvas/sounds/stroke_sound.h"

namespace {

constexpr int kRate = 44100;
using Samples = std::vector<float>;

double loudness(const Samples& samples) {
  double sum = 0;
  for (float sample : samples) sum += sample * sample;
  return std::sqrt(sum / double(samples.size()));
}

// 1 for the same sound, about 0 for unrelated ones.
double likeness(const Samples& a, const Samples& b) {
  return std::inner_product(a.begin(), a.end(), b.begin(), 0.0) / double(a.size()) / loudness(a) / loudness(b);
}

// A low hum, so soft that any click would stand out.
void writeHum(const QString& path) {
  constexpr int kFrames = kRate, kHertz = 100;
  QByteArray bytes;
  QDataStream wave(&bytes, QIODevice::WriteOnly);
  wave.setByteOrder(QDataStream::LittleEndian);
  const auto tag = [&](const char* text) { wave.writeRawData(text, 4); };
  tag("RIFF"), wave << quint32(36 + 2 * kFrames), tag("WAVE");
  tag("fmt "), wave << quint32(16) << quint16(1) << quint16(1) << quint32(kRate) << quint32(2 * kRate) << quint16(2)
                    << quint16(16);
  tag("data"), wave << quint32(2 * kFrames);
  for (int i = 0; i < kFrames; ++i) wave << qint16(20000 * std::sin(2 * M_PI * kHertz * i / kRate));
  QDir().mkpath(QFileInfo(path).path());
  QFile file(path);
  ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(bytes) == bytes.size());
}

double steepestStep(const Samples& samples) {
  double most = 0;
  for (std::size_t i = 1; i < samples.size(); ++i) most = std::max(most, double(std::abs(samples[i] - samples[i - 1])));
  return most;
}

struct DrawingSounds : ApplicationStage {
  ALCdevice* device = nullptr;

  void SetUp() override {
    start();
    const auto open = [this] { return device = alcLoopbackOpenDeviceSOFT(nullptr); };
    app().sounds = audibleSounds(app(), {open,
                                         {ALC_FORMAT_CHANNELS_SOFT, ALC_MONO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT,
                                          ALC_FREQUENCY, kRate, ALC_OUTPUT_LIMITER_SOFT, ALC_FALSE, 0}});
    screen().loadPreset("pen.01", true);
  }
  Samples render(int frames) {
    stage->settle();
    Samples samples(frames);
    alcRenderSamplesSOFT(device, samples.data(), frames);
    return samples;
  }
  double heard() {
    render(256);  // a change of volume takes a moment
    return loudness(render(kRate / 4));
  }
};

}  // namespace

TEST_F(DrawingSounds, FollowSpeedRestAndPreferences) {
  EXPECT_EQ(heard(), 0);
  stage->down({200, 300});
  stage->move({400, 300}, 0.2);
  const double slow = heard();
  EXPECT_GT(slow, 0.0005);
  stage->move({900, 300}, 0.2);
  EXPECT_GT(heard(), 2 * slow);
  stage->step(0.1);
  EXPECT_EQ(heard(), 0) << "at rest";
  stage->move({400, 400}, 0.2);
  EXPECT_GT(heard(), 2 * slow);
  stage->up();
  EXPECT_EQ(heard(), 0) << "lifted";

  for (const auto& [key, value] :
       QList<std::pair<QString, QVariant>>{{"QuilloraInfoToolSoundVolume", 0.0}, {"QuilloraInfoPlayAudio", false}}) {
    app().defaults.set("QuilloraInfoToolSoundVolume", 1.0);
    app().defaults.set(key, value);
    stage->down({200, 500});
    stage->move({900, 500}, 0.2);
    EXPECT_EQ(heard(), 0) << key.toStdString();
    stage->up();
  }
}

TEST_F(DrawingSounds, AStrokeThatTurnsBackPlaysItsSoundBackward) {
  constexpr int kFrames = 4000, kSlack = 100, kFade = 1000;
  const auto sound = make<StrokeSound>();
  sound->follow({0, 0}, 0);
  sound->follow({100, 0}, 20);
  Samples there = render(kFrames + kRate / 3);
  sound->follow({0, 0}, 40);
  const Samples back = render(kFade + kFrames + kSlack);
  std::ranges::reverse(there);
  double best = 0;
  for (int shift = 0; shift < kSlack; ++shift) {  // the mixer looks a few samples ahead
    const auto part = [](const Samples& all, int from) {
      return Samples(&all[kFade + from], &all[kFade + from] + kFrames);
    };
    best = std::max({best, likeness(part(there, shift), part(back, 0)), likeness(part(there, 0), part(back, shift))});
  }
  EXPECT_GT(best, 0.9);
}

TEST_F(DrawingSounds, NothingClicksWhenAStrokeBeginsTurnsAndEnds) {
  writeHum(desktop().picturesFolder() + "/QuilloraMac/hum.wav");
  QuilloraView& sound = *QuilloraView::currentView();
  sound.setSoundFiles({"hum.wav"});
  sound.setSoundVolume(1);
  render(kRate / 10);
  const double steady = steepestStep(render(kRate / 10));
  ASSERT_GT(steady, 0.001) << "the user's own sound isn't played";
  for (int i = 0; i < 20; ++i) {
    Samples heard = render(700 + 37 * i);
    if (i % 2)
      sound.setSoundBackward();
    else
      sound.setSoundVolume(i % 4 ? 1 : 0);
    std::ranges::copy(render(2000), std::back_inserter(heard));
    EXPECT_LT(steepestStep(heard), 3 * steady) << i;
  }
}

TEST_F(DrawingSounds, MissingFilesAndDevicesAreSilence) {
  QuilloraView& sound = *QuilloraView::currentView();
  for (const QStringList& names : {QStringList(), QStringList{"none.aiff"}, QStringList{"../sounds/nib.aiff"}}) {
    sound.setSoundFiles(names);
    sound.setSoundVolume(1);
    sound.setSoundBackward();
    EXPECT_EQ(heard(), 0) << names.join(' ').toStdString();
  }
  app().sounds = audibleSounds(app(), {.open = [] { return nullptr; }});
  screen().loadPreset("pencil.01", true);
  const QImage before = canvas();
  paint({{200, 300}, {800, 300}, {200, 400}});
  EXPECT_NE(canvas(), before);
}
