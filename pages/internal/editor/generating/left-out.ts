import type { WorkStep } from '#contract/ai/board-work.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { isHeldFast } from '../model/riding.ts';
import { nameIn } from './board/scan.ts';
import { toldNames } from './board/whole.ts';

/** What happens to things that are there, or to single new ones. */
export type Change = Exclude<WorkStep, { do: 'show' | 'rename' }>;
type Arranging = Extract<WorkStep, { do: 'arrange' }>;

/** How many of the things that are gone, or stay, are named. */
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
    const gone = [...this.gone].map((cid) => toldNames.get(cid));
    const held = [...this.held].flatMap((cid) => {
      const component = this.page.getComponentByCID(cid);
      return component ? nameIn(component) : [];
    });
    return [
      gone.length > 0 ? `${named(gone)} had been deleted.` : [],
      held.length > 0 ? `${named(held)} ${held.length === 1 ? 'is' : 'are'} locked or in use, and left as before.` : [],
    ].flat();
  }

  private readonly isThere = (cid: string): boolean => {
    const isThere = this.page.getComponentByCID(cid) !== null;
    if (!isThere) this.gone.add(cid);
    return isThere;
  };
}

/** Their names where they are few and all known, or how many they are. */
function named(names: readonly (string | undefined)[]): string {
  if (names.length <= mostNames && !names.includes(undefined)) return new Intl.ListFormat('en').format(names.map((name) => `“${name}”`));
  return names.length === 1 ? '1 thing' : `${names.length} things`;
}

const onlyWith = (step: Arranging, isWanted: (cid: string) => boolean): Arranging => ({
  ...step,
  groups: step.groups.map((group) => ({ ...group, items: group.items.filter(isWanted) })),
});
