// Writes groups-and-masks*.psd with another program's writer: npm install --no-save ag-psd && node make_fixtures.js
const { writePsdBuffer } = require('ag-psd');
const fs = require('fs');

const plain = (width, height, rgba) =>
  ({ width, height, data: Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) => rgba[i % 4]) });

const psd = {
  width: 8, height: 6, imageData: plain(8, 6, [0, 0, 0, 255]),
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
