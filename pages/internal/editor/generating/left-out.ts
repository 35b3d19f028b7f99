import type { WorkStep } from '#contract/ai/board-work.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { isHeldFast } from '../model/riding.ts';
import { nameIn } from './board/scan.ts';

/** What happens to things that are there, or to single new ones. */
export type Change = Exclude<WorkStep, { do: 'show' | 'rename' }>;
type Arranging = Extract<WorkStep, { do: 'arrange' }>;

/** How many of the things that stay are named. */
const mostNames = 3;

/** The things of a page on which an answer cannot work: each is told once, however many steps name it. */
export class LeftOut {
  private readonly gone = new Set<string>();
  private readonly held = new Set<string>();

  constructor(private readonly page: QZ_Page) {}

  /** A step without what has been deleted, and without what is locked or held by somebody else: that stays as it is. */
  possible(step: Change): Change {
    if (step.do === 'copy') return { ...step, cids: step.cids.filter(this.isThere) };
    if (step.do === 'arrange') return onlyWith(step, this.isThere);
    if (step.do !== 'edit') return step;
    const inHand = new Set([...(qz_main.rtc?.lockedComponents.values() ?? [])].flat());
    const isFree = (cid: string) => {
      const component = this.page.getComponentByCID(cid);
      const isHeld = component !== null && (isHeldFast(component) || inHand.has(cid));
      if (isHeld) this.held.add(cid);
      return !isHeld;
    };
    const c = (step.c as CompactComponent[]).filter(({ t, id = '' }) => t || (this.isThere(id) && isFree(id)));
    return { ...step, c, removed: step.removed.filter(isFree) };
  }

  /** Notes what else has turned out to be locked or held. */
  hold(cids: readonly string[]): void {
    for (const cid of cids) this.held.add(cid);
  }

  withoutHeld(step: Arranging): Arranging {
    return onlyWith(step, (cid) => !this.held.has(cid));
  }

  /** A sentence for those that are gone, and one for those that stay. */
  get told(): readonly string[] {
    const { size } = this.gone;
    const names = [...this.held].flatMap((cid) => {
      const component = this.page.getComponentByCID(cid);
      return component ? `“${nameIn(component)}”` : [];
    });
    const staying = names.length > mostNames ? `${names.length} things` : new Intl.ListFormat('en').format(names);
    return [
      size > 0 ? `${size === 1 ? '1 thing' : `${size} things`} had been deleted.` : [],
      names.length > 0 ? `${staying} ${names.length === 1 ? 'is' : 'are'} locked or in use, and left as before.` : [],
    ].flat();
  }

  private readonly isThere = (cid: string): boolean => {
    const isThere = this.page.getComponentByCID(cid) !== null;
    if (!isThere) this.gone.add(cid);
    return isThere;
  };
}

const onlyWith = (step: Arranging, isWanted: (cid: string) => boolean): Arranging => ({
  ...step,
  groups: step.groups.map((group) => ({ ...group, items: group.items.filter(isWanted) })),
});
