import { openChosenFiles, openLaunchFile } from '#subjects/files/file-windows.ts';

/** Files of this machine need no account: the links under a form open them, and so does the system. */
export function offerFiles(): void {
  globalThis.qz_main = { checkAppOpenedFromWire: openLaunchFile };
  void openLaunchFile();
  document.querySelector('#open-file')?.addEventListener('click', openChosenFiles);
  document.querySelector('#new-file')?.addEventListener('click', async () => {
    const { FileController } = await import('#subjects/files/FileController.ts');
    await new FileController(async () => {}).createNewFileHandler();
  });
}
