import { keepWhileOpen, keptHere, letGo } from '#common/kept/drawer.ts';
import { QZ_ProjectManager } from '#common/managers.ts';
import { Unanswered } from '#common/remote.ts';
import type { CutEdit } from '#contract/managers/QZ_FeedbackManager.ts';
import { writePage } from '../model/saved/page-element.ts';
import type { RoomController } from './RoomController.ts';

/** What a window has written in, as the service had it. */
interface Known {
  readonly project: string;
  readonly company: string;
  readonly pages: readonly { readonly eid: string; readonly text: string; readonly edit: CutEdit }[];
}

/** How long the service may take to say what it has, in milliseconds. An older one never does. */
const patience = 5000;

/** Where that lies in the drawer, which offers it to nobody by itself. */
const place = 'what the service had';

/** How long after a window has closed a backup may lack what it had written, in milliseconds. */
const longestAge = 2 * 24 * 60 * 60 * 1000;

/** How many letters are kept of a window that closes while all is well, and of how many windows: each project that opens reads them. */
export const mostAtEnd = 2 ** 18;
const mostWindows = 20;

export const newerThanService = 'The service went back to a state from before this project';

/**
 * A service may come back with an earlier state of its data, from before what this window has written. Its user may have closed it by then, or
 * long before: the next one offers them what that state lacks.
 */
export const setBackOperations = {
  /** Call it when the connection is lost, or the window goes. */
  keepKnown(most = Number.POSITIVE_INFINITY): void {
    const { dataName, own, editor } = this;
    if (!this.isMerging || !dataName || !editor.projectObj || this.refusal) return;
    const pages = this.knownPages.flatMap((page) => {
      const written = own.broughtTo(page.eid, 0);
      const components = this.componentsOf(page).filter(({ cid }) => written.has(cid));
      const texts = components.map(({ e2xml }) => e2xml.formXML());
      const edit = { ...own.next(page.eid), number: own.lastNumber(page.eid) };
      return texts.length > 0 ? { eid: page.eid, text: writePage(page, texts), edit } : [];
    });
    if (pages.length === 0) return;
    const { id: project, company } = editor.projectObj;
    const known: Known = { project, company, pages };
    // The project itself may be gone then, and its user goes elsewhere.
    const copied = JSON.stringify(known);
    if (copied.length > most) return;
    this.keptKnown ||= crypto.randomUUID();
    const kept = { id: this.keptKnown, place, name: '', words: '', copied, isLeft: true, isHomeless: true, storedIn: dataName };
    void keepWhileOpen(kept).catch(reportError);
  },

  /** The service is back, or does not let this window in any more: what it shows is compared, or offered. */
  forgetKnown(): void {
    if (this.keptKnown) void letGo(this.keptKnown).catch(reportError);
    this.keptKnown = '';
  },

  async hasEdit(edit: CutEdit): Promise<boolean> {
    const has = await this.socket
      ?.timeout(patience)
      .emitWithAck('hasedit', edit)
      .catch(() => false);
    return has === true;
  },

  /** Call it when the service has let a new window in: its data has its name by then. What was written last is offered. */
  async compareKnown(): Promise<void> {
    const newest = new Set<string>();
    let windows = 0;
    for (const kept of await keptHere()) {
      if (kept.place !== place || kept.id === this.keptKnown) continue;
      if (kept.storedIn === this.dataName) {
        if (++windows > mostWindows || kept.date < Date.now() - longestAge) await letGo(kept.id);
        continue;
      }
      const known: Known = JSON.parse(kept.copied ?? '');
      const isHere = known.project === this.editor.projectObj?.id;
      // The next window of a project that is still there compares it.
      if (!isHere && (await isThere(known))) continue;
      await letGo(kept.id);
      const { readVersion } = await import('../canvas/project/versions.ts');
      // What a later backup has, others may have changed since.
      const isLost = isHere ? await Promise.all(known.pages.map(async ({ edit }) => !(await this.hasEdit(edit)))) : [];
      const lost = known.pages.filter((_, index) => isLost[index] !== false);
      const pages = await Promise.all(lost.map(({ eid, text }) => readVersion(text, eid)));
      for (const page of pages)
        for (const { cid, eid } of [...page.childComponents.data]) {
          if (newest.has(cid)) page.removeComponent(eid);
          newest.add(cid);
        }
      if (isHere) this.offerShown(pages);
      else this.offerShown(pages, newerThanService, true);
    }
  },
} satisfies ThisType<RoomController>;

const isThere = ({ company, project }: Known): Promise<boolean> =>
  QZ_ProjectManager.getProjectInfoData(company, project).then(
    () => true,
    (error) => error instanceof Unanswered,
  );
