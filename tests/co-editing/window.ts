import { followTyping } from '#common/kept/typing.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shared } from '#common/shell.ts';
import { afterPaint } from '#common/utils/next-frame.ts';
import { QZ_Main } from '#editor/main/QZ_Main.ts';
import { wireframing } from '#editor/main/wireframing.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import { ServiceStore } from '#editor/store/ServiceStore.ts';
import { editAtRandom, pageOfSomeKinds, randomNumbers } from '#editor/testing/random-edits.ts';
import { BoardMain } from '#mindcove/main/BoardMain.ts';
import { mayLoseDrafts } from '#subjects/account/signing-out.ts';
import { actApart } from './act-apart.ts';
import { endArtifact, readArtifactState, useArtifact } from './use-artifact.ts';
import { useDesign } from './use-design.ts';
import { useFloorPlan } from './use-floor-plan.ts';
import { useFrames } from './use-frames.ts';
import { usePowerUps } from './use-powerups.ts';
import { records, usePromptBox } from './use-prompt-box.ts';
import { useWidgets } from './use-widgets.ts';
import { writers } from './write-words.ts';

/** An editor window as `editor.ts` opens it, with hands that a test can guide. */
const given = new URLSearchParams(location.search);
shared.service.url = given.get('service') ?? '';
QZ_UserSession.setUser(JSON.parse(given.get('user') ?? '{}'));
followTyping(new AbortController().signal);
const main = given.get('drawingType') === 'mindcove' ? new BoardMain() : new QZ_Main(wireframing);
globalThis.qz_main = main;
const editor = main.editorController;
const { copy, page: firstPage } = await pageOfSomeKinds(randomNumbers(1));
const random = randomNumbers(Number(given.get('seed')));

const apart = actApart(editor, random, () => hands.restore());

const hands = {
  main,
  apart,
  records,
  firstPage: firstPage.formXML(),

  /** What signing out asks first. */
  mayLoseDrafts,

  /** Opens the project; a window for the first page only has none yet. */
  open(project: string, company: string, serviceDraws = false): Promise<void> {
    // Unless the service draws them, pictures are the application's work.
    return main.onLoadInterface(Object.assign(new ServiceStore(project, company), serviceDraws ? {} : { requestPictures: async () => {} }));
  },

  /** A step of a test's own. */
  edit: QZ_ChangeManager.edit.bind(QZ_ChangeManager),

  /** One step of the user, of whatever sort. */
  act(): void {
    const { page } = editor;
    if (!page || !editor.pageloaded) return;
    const action = random.next(10);
    if (action === 0) QZ_ChangeManager.execUndo();
    else if (action === 1) QZ_ChangeManager.execRedo();
    else if (action === 2) hands.changeTree();
    else editAtRandom(page, copy, random);
  },

  /** Takes so many steps, at the pace of a very quick user. */
  async actOften(
    times: number,
    on: 'anything' | 'widgets' | 'power-ups' | 'designs' | 'floor-plans' | 'frames' | 'prompt-box' | 'artifact' = 'anything',
  ): Promise<void> {
    const use = {
      anything: usePowerUps,
      widgets: useWidgets,
      'power-ups': usePowerUps,
      designs: useDesign,
      'floor-plans': useFloorPlan,
      frames: useFrames,
      'prompt-box': usePromptBox,
      artifact: useArtifact,
    }[on];
    for (let time = 0; time < times; time++) {
      if (on === 'anything') hands.act();
      else if (editor.page && editor.pageloaded) await use(editor.page, random);
      await new Promise((resolve) => setTimeout(resolve, random.next(30)));
    }
  },

  /** Writes so many words into components of all kinds that take some, in any order, and answers them with their kinds. */
  async writeWords(name: string, count: number): Promise<(readonly [kind: string, word: string])[]> {
    const written: (readonly [string, string])[] = [];
    for (let index = 0; index < count; index++)
      for (const [kind, write] of [...writers].sort(() => random.next(3) - 1)) {
        const word = `${name}${index}x`;
        if (editor.page) write(editor.page, word, random);
        written.push([kind, word]);
        await new Promise((resolve) => setTimeout(resolve, random.next(30)));
      }
    return written;
  },

  /** Writes this text into a component of each kind that takes some. */
  writeEverywhere(text: string): void {
    for (const write of writers.values()) if (editor.page) write(editor.page, text, random);
  },

  writableKinds: [...writers.keys()],

  /** All components, by their ids, with what is stored of them to read. */
  textsOfAll: () =>
    (editor.page?.childComponents.data ?? []).map(({ cid, e2xml }): [string, string] => [
      cid,
      Object.values(e2xml.settings.properties)
        .map((value) => (String(value).startsWith('%') ? decodeURIComponent(String(value)) : String(value)))
        .join('\n'),
    ]),

  endArtifact: () => editor.page && endArtifact(editor.page),
  artifactState: () => editor.page && readArtifactState(editor.page),

  /** The open page is as it was when this was last called. */
  async restore(): Promise<void> {
    const revisions = await editor.use('revisionController');
    await revisions?.listRevisions();
    const [last] = revisions?.revisionCollection.filter(({ note }) => note === 'Milestone') ?? [];
    if (revisions && last) revisions.selectedRevision = last;
    if (last) await revisions?.restoreRevision();
    await revisions?.addRevision('Milestone');
  },

  undoAll(): void {
    while (editor.page?.undo.length) QZ_ChangeManager.execUndo();
  },

  /** An outage of so many milliseconds. */
  loseConnection(time: number): void {
    const { socket } = main.rtc ?? {};
    socket?.io.engine.close();
    socket?.io.reconnectionDelay(time);
  },

  /** Adds, renames, moves, hides or deletes a page, changes a section of the project, or gives the open page another background. */
  changeTree(): void {
    const { rtc } = main;
    const pages = QZ_PagePool.getPages();
    const action = random.next(7);
    const page = random.pick(pages.data);
    if (action === 0 && pages.size() < 12) {
      const added = Object.assign(QZ_PagePool.addNewPage(), { parentPage: random.pick(['', page.eid]) });
      rtc?.siteMapSync('addPage', added);
    } else if (action === 1) {
      page.pageName = `Page ${random.next(1000)}`;
      rtc?.siteMapSync('renamePage', page);
    } else if (action === 2 && page.eid !== 'first') {
      QZ_PagePool.deletePage(page);
      rtc?.siteMapSync('delPage', page);
    } else if (action === 3) {
      pages.removeItem(page);
      pages.addItemAt(page, random.next(pages.size() + 1));
      rtc?.siteMapSync('updatePageParent', page);
    } else if (action === 4) {
      page.navHide = !page.navHide;
      rtc?.siteMapSync('navHide', page);
    } else if (action === 5) {
      editor.changeSection('grid', random.pick(['', `<grid size="${random.next(99)}"></grid>`]));
    } else if (editor.page) {
      Object.assign(editor.page, { overrideBackground: true, backgroundColor: random.pick(['#fff', '#000', '#123456']) });
      rtc?.bgSync('', editor.page.eid, true, editor.page.backgroundColor, '');
    }
    QZ_ChangeManager.CHANGED(true);
  },

  async view(eid: string): Promise<void> {
    const page = QZ_PagePool.getPage(eid);
    if (page) await editor.viewPage(page);
  },

  moveTo(x: number, index = 0): void {
    const component = editor.page?.childComponents.data[index];
    if (component) QZ_ChangeManager.edit([component], () => component.moveBy(x - component.x, 0));
  },

  /** Deletes a shape as another version does: what is joined to it stays. */
  removeShape(cid: string): void {
    const { page } = editor;
    const shape = page?.getComponentByCID(cid);
    if (page && shape) QZ_ChangeManager.edit([shape], () => page.removeComponent(shape.eid));
  },

  moveShape(cid: string, by: number): void {
    const shape = editor.page?.getComponentByCID(cid);
    if (shape) QZ_ChangeManager.edit([shape], () => shape.moveBy(by, by));
  },

  /** Has every message from the room come twice from now on, late by any time. */
  shuffleArrivals(): void {
    const { rtc } = main;
    const receive = rtc?.receive.bind(rtc);
    if (!rtc || !receive) return;
    rtc.receive = (edit) => {
      for (const time of [random.next(50), random.next(50)]) setTimeout(() => receive(edit), time);
    };
  },

  /** Moves the first component, or with a bare message an element of the other windows. Answers when. */
  move(kind: 'write' | 'message'): number {
    const component = editor.page?.childComponents.data[0];
    const started = now();
    if (kind === 'write' && component) QZ_ChangeManager.edit([component], () => component.moveBy(1, 0));
    else main.rtc?.send('unlockEditing', { pageid: '', x: started });
    return started;
  },

  /** When the next such move shows. */
  nextMove(kind: 'write' | 'message'): Promise<number> {
    const element = kind === 'write' ? editor.page?.childComponents.data[0]?.element : document.createElement('div');
    return new Promise((resolve) => {
      if (!element) return;
      const observer = new MutationObserver(() => {
        observer.disconnect();
        resolve(now());
      });
      observer.observe(element, { attributes: true });
      if (kind === 'write') return;
      document.body.append(element);
      main.rtc?.socket?.once('updatemsg', (_name, message) => {
        requestAnimationFrame(() => {
          element.style.transform = `translate(${Reflect.get(message, 'x')}px)`;
        });
      });
    });
  },

  /** Resolves when all that has arrived is drawn, with what follows from it two frames later: a new height is an edit, too. */
  async drawn(): Promise<void> {
    const { rtc } = main;
    for (let shown: number | undefined; shown !== rtc?.shown; ) {
      shown = rtc?.shown;
      // An edit counts as shown already while the code that draws it still loads.
      await rtc?.inTurn(() => {});
      for (let frame = 0; frame < 2; frame++) await afterPaint();
    }
  },

  /** The last edit that the window shows, and what is still to come. */
  position() {
    const { isInStep, own, arrived, shown = 0, sessionCount, socket } = main.rtc ?? {};
    // What is fetched anew shows as it was until it is there.
    const isRenewed = main.rtc?.isBehind('') || editor.loadedPages.some((page) => main.rtc?.isUnsettled(page));
    const isUnderWay = !isInStep || own?.size !== 0 || arrived !== shown || !editor.pageloaded;
    return {
      isUnderWay,
      isRenewed,
      shown,
      arrived,
      isInStep,
      own: own?.size,
      sessionCount,
      isConnected: socket?.connected,
      isLoaded: editor.pageloaded,
      problem: editor.loadingProblem,
    };
  },

  /** The open page and the project as they would be saved. */
  state(): string[] {
    QZ_ChangeManager.endPreview();
    return [editor.page?.formXML() ?? '', editor.getProjectXML()];
  },
};

/** A time that all windows agree on. */
const now = () => performance.timeOrigin + performance.now();

export type Hands = typeof hands;
Object.assign(globalThis, { hands });
