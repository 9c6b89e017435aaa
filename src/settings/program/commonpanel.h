#pragma once

class QLayout;
class SettingControls;

/// Lays out the controls of the common settings: the modes, the refresh timer, backups, folders and
/// the connection string.
QLayout* MakeCommonPanel(SettingControls& controls);
