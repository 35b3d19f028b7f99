; Installs a bundle for one user. The updater runs it with /S (silently) and --force-run (start the application afterwards).
; Given: BUNDLE, NODE, VERSION, OUT.
Target amd64-unicode
!include FileFunc.nsh
!include LogicLib.nsh

!define ENTRY "Software\Microsoft\Windows\CurrentVersion\Uninstall\Quazel"
!define PROGRAM "$INSTDIR\app\node.exe"
!define START '"$INSTDIR\app\node\boot.js"'
!define ICON "$INSTDIR\app\pages\favicon.ico"
!define TYPE "Software\Classes\Quazel.Project"
!define LINKS "Software\Classes\quazel"

Name Quazel
OutFile "${OUT}"
InstallDir "$LOCALAPPDATA\Programs\Quazel"
RequestExecutionLevel user
AutoCloseWindow true
Page instfiles
UninstPage uninstConfirm
UninstPage instfiles

!macro EachKind DO
  ${DO} wire
  ${DO} dsgn
  ${DO} flow
  ${DO} ddoc
  ${DO} board
!macroend
!macro Claim KIND
  WriteRegStr HKCU "Software\Classes\.${KIND}" "" Quazel.Project
!macroend
!macro Release KIND
  ReadRegStr $0 HKCU "Software\Classes\.${KIND}" ""
  ${IfThen} $0 == Quazel.Project ${|} DeleteRegValue HKCU "Software\Classes\.${KIND}" "" ${|}
!macroend

; A program that runs cannot be opened for writing. The one that has started an update is just ending.
!macro WaitForEnd
  StrCpy $1 0
  ${DoWhile} ${FileExists} "${PROGRAM}"
    ClearErrors
    FileOpen $0 "${PROGRAM}" a
    ${IfNot} ${Errors}
      FileClose $0
      ${Break}
    ${EndIf}
    IntOp $1 $1 + 1
    ${IfThen} $1 > 120 ${|} Abort "Quazel is still running. Close it and try again." ${|}
    Sleep 500
  ${Loop}
!macroend

Section
  ; The installed application stays whole until the new one is.
  RMDir /r "$INSTDIR\new"
  SetOutPath "$INSTDIR\new"
  AllowSkipFiles off
  File /r "${BUNDLE}/*"
  File /oname=node.exe "${NODE}"
  SetOutPath "$INSTDIR"
  !insertmacro WaitForEnd
  RMDir /r "$INSTDIR\former"
  Rename "$INSTDIR\app" "$INSTDIR\former"
  ClearErrors
  Rename "$INSTDIR\new" "$INSTDIR\app"
  ${If} ${Errors}
    Rename "$INSTDIR\former" "$INSTDIR\app"
    Abort "The files of Quazel are in use. Close it and try again."
  ${EndIf}
  RMDir /r "$INSTDIR\former"

  WriteUninstaller "$INSTDIR\Uninstall.exe"
  WriteRegStr HKCU "${ENTRY}" DisplayName Quazel
  WriteRegStr HKCU "${ENTRY}" DisplayVersion "${VERSION}"
  WriteRegStr HKCU "${ENTRY}" DisplayIcon "${ICON}"
  WriteRegStr HKCU "${ENTRY}" UninstallString '"$INSTDIR\Uninstall.exe"'
  CreateShortcut "$SMPROGRAMS\Quazel.lnk" "${PROGRAM}" '${START}' "${ICON}"
  WriteRegStr HKCU "${TYPE}" "" "Quazel project"
  WriteRegStr HKCU "${TYPE}\DefaultIcon" "" "${ICON}"
  WriteRegStr HKCU "${TYPE}\shell\open" FriendlyAppName Quazel
  WriteRegStr HKCU "${TYPE}\shell\open\command" "" '"${PROGRAM}" ${START} "%1"'
  WriteRegStr HKCU "${LINKS}" "" "URL:Quazel"
  WriteRegStr HKCU "${LINKS}" "URL Protocol" ""
  WriteRegStr HKCU "${LINKS}\shell\open\command" "" '"${PROGRAM}" ${START} "%1"'
  !insertmacro EachKind "!insertmacro Claim"

  ${GetParameters} $0
  ClearErrors
  ${GetOptions} $0 "--force-run" $1
  ${IfNot} ${Errors}
  ${OrIfNot} ${Silent}
    ExecShell open "${PROGRAM}" '${START}'
  ${EndIf}
SectionEnd

; The profile, with the user's projects, stays.
Section Uninstall
  !insertmacro WaitForEnd
  RMDir /r "$INSTDIR\app"
  RMDir /r "$INSTDIR\new"
  RMDir /r "$INSTDIR\former"
  Delete "$INSTDIR\Uninstall.exe"
  RMDir "$INSTDIR"
  Delete "$SMPROGRAMS\Quazel.lnk"
  !insertmacro EachKind "!insertmacro Release"
  DeleteRegKey HKCU "${TYPE}"
  DeleteRegKey HKCU "${LINKS}"
  DeleteRegKey HKCU "${ENTRY}"
SectionEnd
