; Zenthari.exe: starts the application without a console window.
Unicode true
Target amd64-unicode
RequestExecutionLevel user
SilentInstall silent
Name "Zenthari"
Icon "${APP}\resources\icon.ico"
OutFile "${OUT}"
VIProductVersion "${NUMBERS}"
VIAddVersionKey ProductName "Zenthari"
VIAddVersionKey FileDescription "Zenthari"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey LegalCopyright "MIT"

Section
  ; What the application opens for the user works in the same folder and outlives it. Here it would hold up the next update.
  SetOutPath "$PROFILE"
  ExecShell "open" "$EXEDIR\node.exe" '"$EXEDIR\app\src\main\start.mjs"' SW_HIDE
SectionEnd
