import { keepWhileOpen, keptHere, letGo } from '#common/kept/drawer.ts';
import { QZ_ProjectManager } from '#common/managers.ts';
import { Unanswered } from '#common/remote.ts';
import { writePage } from '../model/saved/page-element.ts';
import type { RoomController } from './RoomController.ts';

/** What a window has written in, as the service had it under this name of its data. */
interface Known {
  readonly dataName: string;
  readonly project: string;
  readonly company: string;
  readonly pages: readonly { readonly eid: string; readonly text: string }[];
}

/** Where that lies in the drawer, which offers it to nobody by itself. */
const place = 'what the service had';

export const newerThanService = 'The service went back to a state from before this project';

/**
 * A service that is away may come back with an earlier state of its data, from before what this window has written. Its user may have closed it
 * by then: the next one offers them what that state lacks.
 */
export const setBackOperations = {
  /** Call it when the connection is lost. */
  keepKnown(): void {
    const { dataName, own, editor } = this;
    if (!this.isMerging || !dataName || !editor.projectObj) return;
    const pages = this.knownPages.flatMap((page) => {
      const written = own.broughtTo(page.eid, 0);
      const components = this.componentsOf(page).filter(({ cid }) => written.has(cid));
      const texts = components.map(({ e2xml }) => e2xml.formXML());
      return texts.length > 0 ? { eid: page.eid, text: writePage(page, texts) } : [];
    });
    if (pages.length === 0) return;
    const { id: project, company } = editor.projectObj;
    const known: Known = { dataName, project, company, pages };
    this.keptKnown ||= crypto.randomUUID();
    // The project itself may be gone then, and its user goes elsewhere.
    const copied = JSON.stringify(known);
    const kept = { id: this.keptKnown, place, name: '', words: '', copied, isLeft: true, isHomeless: true, storedIn: dataName };
    void keepWhileOpen(kept).catch(reportError);
  },

  /** The service is back, or does not let this window in any more: what it shows is compared, or offered. */
  forgetKnown(): void {
    if (this.keptKnown) void letGo(this.keptKnown).catch(reportError);
    this.keptKnown = '';
  },

  /** Call it when the service has let a new window in: its data has its name by then. */
  async compareKnown(): Promise<void> {
    for (const kept of await keptHere()) {
      if (kept.place !== place || kept.id === this.keptKnown) continue;
      const known: Known = JSON.parse(kept.copied ?? '');
      const isSetBack = known.dataName !== this.dataName;
      const isHere = known.project === this.editor.projectObj?.id;
      // The next window of a project that is still there compares it.
      if (isSetBack && !isHere && (await isThere(known))) continue;
      await letGo(kept.id);
      if (!isSetBack) continue;
      const { readVersion } = await import('../canvas/project/versions.ts');
      const pages = await Promise.all(known.pages.map(({ eid, text }) => readVersion(text, eid)));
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
