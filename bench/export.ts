/*
 * Compares the editor's own export of a project with taking plain pictures of the same pages.
 * While loading, it starts the program, stores and opens a project, and opens a second window that
 * renders each page once to collect its markup. The timed functions are sent into those windows
 * and keep the time there, so the traffic between test and browser stays out of the result.
 */
import type { MainOperations } from '#contract/main/main-operations.ts';
import type { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { pageXML } from '../tests/harness/open-project.ts';
import { amount, type Benchmark } from './benchmark.ts';
import { startProgram } from './support/start-program.ts';

/**
 * These three stand above the awaits because the functions called there read them while the module
 * is still loading.
 */
const size = { width: 1280, height: 800 };
const kinds = ['QZ_Rectangle2', 'QZ_Button2', 'QZ_Text', 'QZ_TextInput2', 'QZ_CheckBox2', 'QZ_ImageComp'];
const eids = Array.from({ length: amount(20, 2) }, (_, index) => `p${index}`);

const { page: editor, service, end } = await startProgram();
await openProject();
const { plain, markups } = await openPlainWindow();

/** 20 pages of 60 components into an archive of pictures, against 20 screenshots of their finished markup. Both windows are open before. */
export default {
  limit: 1.5,
  pairs: 5,
  ours: () => editor.evaluate(exportAll),
  // The function runs inside the window and cannot reach this module's variables, so markup and
  // size travel as its argument.
  bare: () => plain.evaluate(takePictures, { markups, size }),
  async tearDown() {
    // The second window belongs to the program and is closed before the program ends.
    await plain.close();
    await end();
  },
} satisfies Benchmark;

async function exportAll(): Promise<number> {
  const exports = await qz_main.editorController?.use('exportController');
  // Starts only when the controller is there, so loading it does not count.
  const start = performance.now();
  exports?.addAllPagesHandler();
  await exports?.exportList();
  // Without an editor or a finished export the screen is not this one, and a failure cannot pass
  // for a fast run.
  if (exports?.screen.name !== 'download') throw new Error('The export has failed');
  return performance.now() - start;
}

async function takePictures(given: { markups: string[]; size: typeof size }): Promise<number> {
  const shell: MainOperations = Reflect.get(globalThis, 'shell');
  const start = performance.now();
  for (const markup of given.markups) {
    document.body.innerHTML = markup;
    // Awaited one by one, because each picture must be taken before the next markup replaces the
    // body.
    await shell.takePicture(undefined, { left: 0, top: 0, ...given.size });
  }
  return performance.now() - start;
}

function textOf(eid: string): string {
  const components = Array.from({ length: 60 }, (_, index) => {
    // Seven columns and nine rows fit the page of 1280 by 800: the last column ends at 1248 and
    // the last row at 752.
    const place = `x="${20 + (index % 7) * 178}" y="${20 + Math.floor(index / 7) * 84}" w="160" h="60"`;
    const text = `<settings><property name="text" type="String">Item ${index} of ${eid}</property></settings>`;
    // Sixty components hold ten of each kind, and the page's own id in front keeps their ids apart
    // across pages.
    return `<component type="${kinds[index % kinds.length]}" eid="${eid}c${index}" cid="${eid}c${index}" ${place}>${text}</component>`;
  });
  return pageXML(components);
}

async function openProject(): Promise<void> {
  const user = await service.signUp('ada@example.com');
  const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
  const settings = `<settings sizeType="custom" origWidth="${size.width}" origHeight="${size.height}"></settings>`;
  const data = `<qzproject>${settings}${eids.map((eid) => `<page eid="${eid}" pageName="${eid}"></page>`).join('')}</qzproject>`;
  const [id, key] = [crypto.randomUUID(), crypto.randomUUID()];
  await projects.create(user, { id, title: 'Screens', projectType: 'uidrawing', drawingType: 'wireframe', data });
  // The stored text comes from the same function as the sheets of the second window, so both sides
  // draw the same pages.
  for (const eid of eids) await projects.savePage(user, { eid, name: eid, projectid: id, data: textOf(eid) });
  // The key is registered for the user before the address below carries it as publicid.
  await service.manager<QZ_Authentication>('QZ_Authentication').addSecureKeyHash(user, key, crypto.randomUUID());
  await editor.evaluate((user) => Reflect.get(globalThis, 'shell').keepLogin(user, false), { ...user });
  // Resolved against the current address, so the editor opens on the origin where the program
  // already runs.
  await editor.goto(new URL(`/editor.html?project=${id}&company=${user.company}&publicid=${key}`, editor.url()).href);
  await editor.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
}

/** A second window for sheets, which shows each page once, and so has their markup, styles and fonts. */
async function openPlainWindow() {
  // The wait begins before the window is opened and is awaited after it, or the event could pass
  // unnoticed.
  const opened = editor.context().waitForEvent('page');
  await editor.evaluate(() => Reflect.get(globalThis, 'shell').openWindow('sheet.html', { hidden: true }));
  const plain = await opened;
  await plain.waitForFunction(() => 'showSheet' in globalThis);
  const markups: string[] = [];
  for (const eid of eids) {
    const sheet = { layers: [textOf(eid)], area: { x: 0, y: 0, ...size }, background: '#ffffff' };
    await plain.evaluate((sheet) => Reflect.get(globalThis, 'showSheet')({ id: '', company: '', folder: '/', fonts: '' }, sheet), sheet);
    // Read before the next sheet takes this one's place.
    markups.push(await plain.evaluate(() => document.body.innerHTML));
  }
  return { plain, markups };
}
