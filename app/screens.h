#pragma once
void addApplicationScreens();  // for photographs: "drawing" is the application as it starts
