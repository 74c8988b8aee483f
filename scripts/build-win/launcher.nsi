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
  SetOutPath "$EXEDIR\app"
  ExecShell "open" "$EXEDIR\node.exe" "src\main\index.ts" SW_HIDE
SectionEnd
