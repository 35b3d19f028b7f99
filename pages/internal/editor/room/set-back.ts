import { dropWork, leaveWork, takeWork } from '#common/kept/typing.ts';
import { writePage } from '../model/saved/page-element.ts';
import type { RoomController } from './RoomController.ts';

/** What a window has written in, as the service had it under this name of its data. */
interface Known {
  readonly dataName: string;
  readonly pages: readonly { readonly eid: string; readonly text: string }[];
}

/** Where that lies on this machine. */
const place = 'what the service had';

/**
 * A service that is away may come back with an earlier state of its data, from before what this window has written. Its user may have closed it
 * by then: the next one offers them what that state lacks.
 */
export const setBackOperations = {
  /** Call it when the connection is lost. */
  keepKnown(): void {
    const { dataName, own } = this;
    if (!this.isMerging || !dataName) return;
    const pages = this.knownPages.flatMap((page) => {
      const written = own.broughtTo(page.eid, 0);
      const components = this.componentsOf(page).filter(({ cid }) => written.has(cid));
      const texts = components.map(({ e2xml }) => e2xml.formXML());
      return texts.length > 0 ? { eid: page.eid, text: writePage(page, texts) } : [];
    });
    this.hasKeptKnown = pages.length > 0;
    if (this.hasKeptKnown) void leaveWork(place, { dataName, pages } satisfies Known);
  },

  /** The service is back, or does not let this window in any more: what it shows is compared, or offered. */
  forgetKnown(): void {
    if (this.hasKeptKnown) dropWork(place);
    this.hasKeptKnown = false;
  },

  /** Call it when the service has let a new window in: its data has its name by then. */
  async compareKnown(): Promise<void> {
    const known = await takeWork<Known>(place);
    if (!known || known.dataName === this.dataName) return;
    const { readVersion } = await import('../canvas/project/versions.ts');
    this.offerShown(await Promise.all(known.pages.map(({ eid, text }) => readVersion(text, eid))));
  },
} satisfies ThisType<RoomController>;
