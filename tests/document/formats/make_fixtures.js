// Writes groups-*.psd with another program's writer: npm install --no-save ag-psd && node make_fixtures.js
const { writePsdBuffer } = require('ag-psd');
const fs = require('fs');

const plain = (width, height, rgba) =>
  ({ width, height, data: Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) => rgba[i % 4]) });

const psd = {
  width: 8, height: 6, imageData: plain(8, 6, [200, 200, 200, 255]),
  children: [
    { name: 'beyond', left: -3, top: -2, imageData: plain(6, 4, [255, 0, 0, 255]) },
    { name: 'g', opacity: 0.5, children: [
      { name: 'in', left: 6, top: 4, imageData: plain(5, 5, [0, 255, 0, 255]), blendMode: 'multiply' },
      { name: 'h', hidden: true, children: [{ name: 'deep', imageData: plain(2, 2, [0, 0, 255, 255]) }] },
    ] },
    { name: 'masked', left: 0, top: 3, imageData: plain(4, 3, [10, 20, 30, 255]),
      mask: { left: 0, top: 3, defaultColor: 0, imageData: plain(2, 3, [255, 255, 255, 255]) } },
    { name: 'clipped', clipping: true, imageData: plain(8, 6, [255, 255, 0, 255]), blendMode: 'screen' },
  ],
};
fs.writeFileSync(`${__dirname}/groups-and-masks.psd`, writePsdBuffer(psd));
fs.writeFileSync(`${__dirname}/groups-and-masks-zipped.psd`, writePsdBuffer(psd, { compress: true }));

// What only merging shows rightly, each in two columns of its own over a plain ground.
const at = (column, rgba, more = {}) => ({ left: 2 * column, top: 0, imageData: plain(2, 4, rgba), ...more });
const red = [230, 30, 20, 255], blue = [20, 60, 200, 255], faint = [40, 200, 90, 128];
const groups = {
  width: 16, height: 4, imageData: plain(16, 4, [0, 0, 0, 255]),
  children: [
    { name: 'ground', imageData: plain(16, 4, [200, 180, 120, 255]) },
    { name: 'fades as one', opacity: 0.5, blendMode: 'normal', children: [at(0, red), at(0, faint)] },
    { name: 'multiplies as one', blendMode: 'multiply', children: [at(1, red), at(1, faint)] },
    { name: 'keeps to itself', blendMode: 'normal',
      children: [at(2, [250, 250, 250, 255], { blendMode: 'multiply' }), at(2, faint)] },
    at(3, [40, 200, 90, 255], { name: 'base', blendMode: 'multiply', opacity: 0.6 }),
    at(3, blue, { name: 'clipped', clipping: true, blendMode: 'screen', opacity: 0.5 }),
    { name: 'base of two', blendMode: 'normal', children: [at(4, faint), at(4, [0, 0, 0, 40])] },
    at(4, blue, { name: 'clipped to a group', clipping: true, blendMode: 'normal' }),
    at(5, red, { name: 'thin mask', mask: { left: 10, top: 0, defaultColor: 255, userMaskDensity: 0.5,
      imageData: plain(2, 2, [0, 0, 0, 255]) } }),
    { name: 'masked as one', blendMode: 'pass through', mask: { left: 12, top: 0, defaultColor: 0,
      imageData: plain(2, 2, [128, 128, 128, 255]) }, children: [at(6, red), at(6, blue)] },
    { name: 'no need', blendMode: 'normal', children: [at(7, red), at(7, faint, { blendMode: 'multiply' })] },
  ],
};
fs.writeFileSync(`${__dirname}/groups-merged.psd`, writePsdBuffer(groups));

// A star of operations, and a path that masks a group.
const outline = (operation, ...corners) => ({ open: false, operation, fillRule: 'non-zero',
  knots: corners.map(([x, y]) => ({ linked: true, points: [x, y, x, y, x, y] })) });
const box = (operation, left, top, right, bottom) =>
  outline(operation, [left, top], [right, top], [right, bottom], [left, bottom]);
const paths = {
  width: 40, height: 20, imageData: plain(40, 20, [0, 0, 0, 255]),
  children: [
    { name: 'ground', imageData: plain(40, 20, [200, 180, 120, 255]) },
    { name: 'joined', imageData: plain(20, 20, red), vectorMask: { paths: [box('combine', 2, 2, 14, 14),
      box('subtract', 4, 4, 8, 8), box('exclude', 10, 10, 18, 18), outline('combine', [2, 18], [8, 15], [8, 18])] } },
    { name: 'crossed', opacity: 0.5, blendMode: 'normal', vectorMask: { paths: [box('combine', 22, 2, 34, 14),
      box('intersect', 28, 6, 38, 18)] }, children: [at(10, blue), { left: 22, top: 0, imageData: plain(18, 20, blue) }] },
  ],
};
fs.writeFileSync(`${__dirname}/paths.psd`, writePsdBuffer(paths));
