#pragma once

/// Deletes what exports and other work left in the data folder ("temp_…"), when it is a day old:
/// another program may still use what is younger. Databases stay, whatever they are called.
void DeleteTempFiles();
