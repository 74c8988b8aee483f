; The set-up of one version, for the user who runs it. `/UPDATE` comes from the application itself, which ends by then.
;
; Everything is unpacked beside the installed version, and the two folders then change places: whatever breaks off
; leaves one of them whole.
Unicode true
Target amd64-unicode
RequestExecutionLevel user
SetCompressor /SOLID lzma
!include LogicLib.nsh
!include FileFunc.nsh

Name "Zenthari"
Caption "Zenthari ${VERSION}"
BrandingText " "
OutFile "${OUT}"
!define ENTRY "Software\Microsoft\Windows\CurrentVersion\Uninstall\Zenthari"
InstallDir "$LOCALAPPDATA\Programs\Zenthari"
; An update finds the version before, wherever it was put with /D.
InstallDirRegKey HKCU "${ENTRY}" "InstallLocation"
Icon "${STAGE}\app\resources\icon.ico"
UninstallIcon "${STAGE}\app\resources\icon.ico"
VIProductVersion "${NUMBERS}"
VIAddVersionKey ProductName "Zenthari"
VIAddVersionKey FileDescription "Zenthari"
VIAddVersionKey FileVersion "${VERSION}"
VIAddVersionKey LegalCopyright "MIT"
AllowSkipFiles off
AutoCloseWindow true
ShowInstDetails nevershow
ShowUninstDetails nevershow

; In megabytes, with some more for what files take beyond their sizes.
!define /math ROOM ${KILOBYTES} / 900

LoadLanguageFile "${NSISDIR}/Contrib/Language files/English.nlf"
LoadLanguageFile "${NSISDIR}/Contrib/Language files/SimpChinese.nlf"
LangString running ${LANG_ENGLISH} "Zenthari is running. It has to end first, with all that its agents are doing. Your conversations stay."
LangString running ${LANG_SIMPCHINESE} "Zenthari 正在运行。需要先将其结束，助手正在进行的工作也会停止。你的会话会保留。"
LangString blocked ${LANG_ENGLISH} "Something still uses the files of Zenthari. Close it, then try again.$\r$\n$\r$\n"
LangString blocked ${LANG_SIMPCHINESE} "仍有程序在使用 Zenthari 的文件。请关闭后重试。$\r$\n$\r$\n"
LangString incomplete ${LANG_ENGLISH} "Zenthari could not be installed. The version before is unchanged."
LangString incomplete ${LANG_SIMPCHINESE} "无法安装 Zenthari。之前的版本保持不变。"
LangString full ${LANG_ENGLISH} "Zenthari needs ${ROOM} MB of free space on the disk $0. Make room there, then try again."
LangString full ${LANG_SIMPCHINESE} "磁盘 $0 上需要有 ${ROOM} MB 可用空间才能安装 Zenthari。请腾出空间后重试。"
LangString elsewhere ${LANG_ENGLISH} "This is not the folder of Zenthari. Nothing was removed."
LangString elsewhere ${LANG_SIMPCHINESE} "这不是 Zenthari 的文件夹，未删除任何内容。"
LangString keeps ${LANG_ENGLISH} "Zenthari will be removed. Your conversations and settings stay in the folder .Zenthari of your user folder."
LangString keeps ${LANG_SIMPCHINESE} "将移除 Zenthari。你的会话和设置会保留在用户文件夹的 .Zenthari 中。"
LangString removal ${LANG_ENGLISH} "Uninstall Zenthari"
LangString removal ${LANG_SIMPCHINESE} "卸载 Zenthari"

UninstallText "$(keeps)"
Page instfiles
UninstPage uninstConfirm
UninstPage instfiles

Var isUpdate

!macro MAKE_ROOM un
; Ends the application, and takes its folder out of the way: to "$INSTDIR.old".
Function ${un}makeRoom
  ${IfNot} ${FileExists} "$INSTDIR\*.*"
    Return
  ${EndIf}
  ${If} $isUpdate != 1
    nsExec::Exec '"$INSTDIR\node.exe" "$INSTDIR\app\src\main\end-running.ts" --look'
    Pop $0
    ${If} $0 == 3
      MessageBox MB_OKCANCEL|MB_ICONQUESTION "$(running)" /SD IDOK IDOK agreed
      Abort
    ${EndIf}
  ${EndIf}
  agreed:
  nsExec::Exec '"$INSTDIR\node.exe" "$INSTDIR\app\src\main\end-running.ts"'
  Pop $0
  again:
  StrCpy $1 0
  ${Do}
    RMDir /r "$INSTDIR.old"
    ClearErrors
    Rename "$INSTDIR" "$INSTDIR.old"
    ${IfNot} ${Errors}
      Return
    ${EndIf}
    ; Processes that have just ended hold their files for a moment.
    Sleep 500
    IntOp $1 $1 + 1
  ${LoopUntil} $1 = 20
  System::Call 'kernel32::SetEnvironmentVariable(t "ZENTHARI_FOLDER", t "$INSTDIR\")'
  nsExec::ExecToStack `powershell -NoProfile -Command "Get-Process | Where-Object { $$_.Path -and $$_.Path.StartsWith($$env:ZENTHARI_FOLDER, 'OrdinalIgnoreCase') } | ForEach-Object { $$_.Name + ' (' + $$_.Id + ')' }"`
  Pop $0
  Pop $2
  ${If} $0 != 0
    StrCpy $2 ""
  ${EndIf}
  MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "$(blocked)$2" /SD IDCANCEL IDRETRY again
  SetErrorLevel 2
  Abort
FunctionEnd
!macroend
!insertmacro MAKE_ROOM ""
!insertmacro MAKE_ROOM "un."

Function .onInit
  StrCpy $isUpdate 0
  ${GetParameters} $0
  ClearErrors
  ${GetOptions} $0 "/UPDATE" $1
  ${IfNot} ${Errors}
    StrCpy $isUpdate 1
  ${EndIf}
  ; A set-up was killed in the moment between the two.
  ${IfNot} ${FileExists} "$INSTDIR\*.*"
    Rename "$INSTDIR.old" "$INSTDIR"
  ${EndIf}
  RMDir /r "$INSTDIR.new"

  ; While it unpacks, a full disk could only be told in English, and nothing here would run before the window is closed.
  ${GetRoot} "$INSTDIR" $0
  again:
  ${DriveSpace} "$0\" "/D=F /S=M" $1
  ${If} $1 < ${ROOM}
    MessageBox MB_RETRYCANCEL|MB_ICONEXCLAMATION "$(full)" /SD IDCANCEL IDRETRY again
    Call startAgain
    SetErrorLevel 2
    Quit
  ${EndIf}
FunctionEnd

; The application has ended for its update, which came to nothing.
Function startAgain
  ${If} $isUpdate = 1
    Exec '"$INSTDIR\Zenthari.exe"'
  ${EndIf}
FunctionEnd

Section
  ; One line for the user in place of each file's.
  SetDetailsPrint textonly
  DetailPrint "Zenthari ${VERSION}"
  SetDetailsPrint none
  SetOutPath "$INSTDIR.new"
  ClearErrors
  File /r "${STAGE}/*"
  WriteUninstaller "$INSTDIR.new\uninstall.exe"
  ${If} ${Errors}
    Abort "$(incomplete)"
  ${EndIf}
  ; A folder that somebody works in cannot be renamed.
  SetOutPath "$TEMP"
  Call makeRoom
  ClearErrors
  Rename "$INSTDIR.new" "$INSTDIR"
  ${If} ${Errors}
    Rename "$INSTDIR.old" "$INSTDIR"
    Abort "$(incomplete)"
  ${EndIf}

  SetOutPath "$INSTDIR"
  CreateDirectory "$SMPROGRAMS\Zenthari"
  CreateShortcut "$SMPROGRAMS\Zenthari\Zenthari.lnk" "$INSTDIR\Zenthari.exe"
  CreateShortcut "$SMPROGRAMS\Zenthari\$(removal).lnk" "$INSTDIR\uninstall.exe"
  WriteRegStr HKCU "${ENTRY}" DisplayName "Zenthari"
  WriteRegStr HKCU "${ENTRY}" DisplayVersion "${VERSION}"
  WriteRegStr HKCU "${ENTRY}" DisplayIcon "$INSTDIR\Zenthari.exe"
  WriteRegStr HKCU "${ENTRY}" InstallLocation "$INSTDIR"
  WriteRegStr HKCU "${ENTRY}" UninstallString '"$INSTDIR\uninstall.exe"'
  WriteRegStr HKCU "${ENTRY}" QuietUninstallString '"$INSTDIR\uninstall.exe" /S'
  WriteRegDWORD HKCU "${ENTRY}" EstimatedSize ${KILOBYTES}
  WriteRegDWORD HKCU "${ENTRY}" NoModify 1
  WriteRegDWORD HKCU "${ENTRY}" NoRepair 1
  SetOutPath "$TEMP"
  ${IfNot} ${Silent}
    Exec '"$INSTDIR\Zenthari.exe"'
    HideWindow
  ${EndIf}
  ; Some thousand files, for which nobody has to wait.
  RMDir /r "$INSTDIR.old"
SectionEnd

Function .onInstFailed
  SetOutPath "$TEMP"
  RMDir /r "$INSTDIR.new"
  Call startAgain
FunctionEnd

Section Uninstall
  ; It may have been moved, and removes the folder that it lies in.
  ${IfNot} ${FileExists} "$INSTDIR\app\src\main\index.ts"
    MessageBox MB_ICONSTOP "$(elsewhere)" /SD IDOK
    SetErrorLevel 2
    Abort
  ${EndIf}
  StrCpy $isUpdate 0
  SetDetailsPrint textonly
  DetailPrint "Zenthari ${VERSION}"
  SetDetailsPrint none
  SetOutPath "$TEMP"
  Call un.makeRoom
  ; From here on nothing of it starts any more. The files take longest.
  RMDir /r "$SMPROGRAMS\Zenthari"
  DeleteRegKey HKCU "${ENTRY}"
  RMDir /r "$INSTDIR.old"
SectionEnd
