import { reportFault } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import type { Sheet, SheetLayout, SheetProject } from '#contract/main/sheets.ts';
import { FileController } from '#subjects/files/FileController.ts';
import { FileStore } from '#subjects/files/FileStore.ts';
import { SheetStage } from '../canvas/sheets/SheetStage.ts';
import { QZ_Main } from '../main/QZ_Main.ts';
import { wireframing } from '../main/wireframing.ts';
import { ServiceStore } from '../store/ServiceStore.ts';

// Nobody sees this window. The main process has it show one sheet after another, and takes their pictures.

const main = Object.assign(new QZ_Main(wireframing), { VIEWER: true, RENDER: true });
const editor = main.editorController;
let stage: SheetStage | undefined;
globalThis.qz_main = main;
Object.assign(globalThis, {
  showSheet,
  endWaiting: () => stage?.endWaiting(),
  turnPages: () => stage?.turnPages() !== undefined,
  partsToPhotograph: () => stage?.partsToPhotograph,
  shrink: (scale: number) => stage?.shrink(scale),
  layPhotographs: (addresses: readonly string[]) => stage?.layPhotographs(addresses),
});

async function showSheet(project: SheetProject, sheet: Sheet): Promise<SheetLayout> {
  if (!editor.projectObj) await enter(project);
  main.toldMembers = project.members;
  editor.takeSection('qzfontcollection', project.fonts);
  if (project.fonts) await editor.use('fontController');
  stage?.remove();
  stage = new SheetStage(editor, sheet);
  // The paper of a PDF is a little larger than its sheet. A list of comments beside that has its own ground.
  document.documentElement.style.background = (!sheet.notes?.length && sheet.background) || '';
  return stage.show(document.body);
}

async function enter({ id, company, folder }: SheetProject): Promise<void> {
  editor.takeRole('Reviewer');
  editor.projectObj = Object.assign(new QZ_Project(), { id, company });
  Object.assign(qz_main, { FILEMODE: Boolean(folder), fileProjDir: folder });
  // Also a local file may have applications, which the service gives to signed-in people alone.
  const user = await shell.signedInUser();
  if (user) QZ_UserSession.setUser(user as never);
  if (folder) {
    editor.store = new FileStore({ id, address: folder, projectXml: '' }, '', new FileController(async () => {}));
    return;
  }
  editor.store = new ServiceStore(id, company);
  // An answer of the service brings the cookie by which pictures load. Without the service they are missing in the editor too.
  await editor.store.open().catch(reportFault);
}
