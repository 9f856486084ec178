#pragma once
// What OpenGL ES can do at best for a stamping brush: a stroke as textured, blended quads and nothing else.
// The engine's own stamping is judged by its share of this.

#include <GLES2/gl2.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <vector>

#include "tools/src/reference_stroke.h"

class GlesStamp {
 public:
  // Needs a current context, and leaves its own framebuffer and program bound.
  explicit GlesStamp(int canvas) : canvas_(canvas) {
    program_ = glCreateProgram();
    attach(GL_VERTEX_SHADER,
           "attribute vec4 v; varying vec2 t; void main() { t = v.zw; gl_Position = vec4(v.xy, 0., 1.); }");
    attach(GL_FRAGMENT_SHADER,
           "precision mediump float; uniform sampler2D s; varying vec2 t;"
           "void main() { gl_FragColor = vec4(.3, .5, .7, 1.) * texture2D(s, t).a * .12; }");
    glBindAttribLocation(program_, 0, "v");
    glLinkProgram(program_);
    constexpr int kSize = 128;
    std::vector<std::uint8_t> cone(kSize * kSize);
    for (int i = 0; i < kSize * kSize; ++i)
      cone[i] = 255 * std::max(0.0, 1 - std::hypot(i % kSize - 63.5, i / kSize - 63.5) / 64);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glGenTextures(2, textures_);
    for (int k = 0; k < 2; ++k) {
      glBindTexture(GL_TEXTURE_2D, textures_[k]);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
      if (k == 0)
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, canvas, canvas, 0, GL_RGBA, GL_UNSIGNED_BYTE, nullptr);
      else
        glTexImage2D(GL_TEXTURE_2D, 0, GL_ALPHA, kSize, kSize, 0, GL_ALPHA, GL_UNSIGNED_BYTE, cone.data());
    }
    glGenFramebuffers(1, &framebuffer_);
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, textures_[0], 0);
  }
  ~GlesStamp() {
    glDeleteFramebuffers(1, &framebuffer_);
    glDeleteTextures(2, textures_);
    glDeleteProgram(program_);
  }
  GlesStamp(const GlesStamp&) = delete;
  GlesStamp& operator=(const GlesStamp&) = delete;

  // Draws part of the reference stroke, a fifth of a radius from dab to dab, and a draw call for every `batch` samples.
  double DabsPerSecond(double radius, int samples, int batch) {
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer_);
    glViewport(0, 0, canvas_, canvas_);
    glDisable(GL_SCISSOR_TEST);
    glDisable(GL_CULL_FACE);
    glEnable(GL_BLEND);
    glBlendEquation(GL_FUNC_ADD);
    glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glUseProgram(program_);
    glActiveTexture(GL_TEXTURE0);
    glBindTexture(GL_TEXTURE_2D, textures_[1]);
    glBindBuffer(GL_ARRAY_BUFFER, 0);
    glEnableVertexAttribArray(0);
    glClear(GL_COLOR_BUFFER_BIT);
    glFinish();

    constexpr std::pair<int, int> kCorners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 0}, {1, 1}, {0, 1}};
    const double step = radius / 5, half = canvas_ / 2.0;
    const double start = processorSeconds();
    ReferenceSample previous = referenceSample(0, canvas_);
    double left = 0;
    long dabs = 0;
    quads_.clear();
    for (int i = 0; i < samples; ++i) {
      const ReferenceSample sample = referenceSample(i, canvas_);
      const double length = std::hypot(sample.x - previous.x, sample.y - previous.y);
      for (; left <= length && length > 0; left += step, ++dabs) {
        const double x = previous.x + left / length * (sample.x - previous.x);
        const double y = previous.y + left / length * (sample.y - previous.y);
        for (const auto& [right, top] : kCorners)
          for (double value : {(x + (right ? radius : -radius)) / half - 1, (y + (top ? radius : -radius)) / half - 1,
                               double(right), double(top)})
            quads_.push_back(static_cast<float>(value));
      }
      left -= length;
      previous = sample;
      if (!quads_.empty() && (i % batch == batch - 1 || i == samples - 1)) {
        glVertexAttribPointer(0, 4, GL_FLOAT, GL_FALSE, 0, quads_.data());
        glDrawArrays(GL_TRIANGLES, 0, static_cast<GLsizei>(quads_.size() / 4));
        glFinish();
        quads_.clear();
      }
    }
    return dabs / (processorSeconds() - start);
  }

 private:
  void attach(GLenum kind, const char* source) {
    const GLuint shader = glCreateShader(kind);
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    glAttachShader(program_, shader);
    glDeleteShader(shader);
  }

  int canvas_;
  GLuint program_ = 0, textures_[2] = {}, framebuffer_ = 0;
  std::vector<float> quads_;
};
