precision highp float;
#ifndef REGION
#define REGION
// Paint may go anywhere. The folder for colouring pages has another rule under this name.
#define inRegion(source, mask, at, region) (source)
#endif
