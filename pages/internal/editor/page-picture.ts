import { loadFonts } from '../common/local-fonts.ts';
import { QZ_UserSession } from '../common/QZ_UserSession.ts';
import { shell } from '../common/shell.ts';
import { QZ_Main } from './main/QZ_Main.ts';
import { QZ_PagePool } from './model/QZ_PagePool.ts';
import { ServiceStore } from './store/ServiceStore.ts';

/** Nobody sees this window: it draws saved pages, gives the service their pictures and closes. */
const given = new URLSearchParams(location.search);
try {
  const user = await shell.signedInUser();
  if (user) QZ_UserSession.setUser(user as never);
  await takePictures(new ServiceStore(given.get('project') ?? '', given.get('company') ?? ''), given.getAll('page'));
} finally {
  await shell.destroyWindow();
}

async function takePictures(store: ServiceStore, eids: readonly string[]): Promise<void> {
  const main = Object.assign(new QZ_Main(), { RENDER: true, VIEWER: true });
  globalThis.qz_main = main;
  const editor = main.editorController;
  editor.canvas.holder.style.overflow = 'hidden';
  editor.canvas.area.style.margin = '0';
  document.body.append(editor.canvas.holder);
  await editor.openProject(store);
  for (const eid of eids) {
    const page = QZ_PagePool.getPage(eid);
    if (!page) continue;
    await editor.viewPage(page);
    editor.SCALE = innerWidth / editor.pageSize.width;
    editor.resizeEditor();
    await loadFonts(page.childComponents.data.map((component) => String(Reflect.get(component, 'fontType') ?? '')).filter(Boolean));
    await new Promise(requestAnimationFrame);
    await store.savePicture(eid, await shell.takePicture());
  }
}
