import { heldIn, holdsWords } from '#common/kept/holds-words.ts';
import { deletedByOthers } from '#common/widgets/lost-words.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import { beside, type Loss, loseWork } from '../canvas/project/lost-work.ts';
import { saidContentOf, writtenText } from '../components/base/layers.ts';
import { makeDueEdits } from '../model/due-edits.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import type { PageDraft } from '../store/Drafts.ts';
import { broughtBy, leavesOf, wordsOfTree } from './brought.ts';
import type { RoomController } from './RoomController.ts';

export const wentBack = 'This project was set back to an earlier state';

/** What this window has written stays, whatever others do who have not seen it: on the page, or in the drawer. */
export const workKeepingOperations = {
  /**
   * Call it before something happens to a page, and the answer after that: what of this window's work has gone is offered. `seen` is the
   * last edit that whoever has done it knew, and `subjects` answers what they have changed. Nothing when this window has no work there.
   * `isReplaced` says that all of the page is about to be read anew.
   */
  watchWork(page: QZ_Page, seen?: number, subjects?: () => readonly string[], isReplaced = false): ((reason?: string) => void) | undefined {
    makeDueEdits();
    const brought = this.own.broughtTo(page.eid, seen);
    if (brought.size === 0) return undefined;
    const cids = subjects?.();
    const watched = [...brought].flatMap(([cid, words]) => {
      const component = cids && !cids.includes(cid) ? undefined : page.getComponentByCID(cid);
      return component ? watch(page, component, words, isReplaced) : [];
    });
    if (watched.length === 0) return undefined;
    return (reason = deletedByOthers) =>
      loseWork(
        this.editor,
        reason,
        watched.flatMap((lossNow) => lossNow() ?? []),
      );
  },

  /**
   * The service takes none of these edits, for good: the components in which their words stand are offered as a whole. Answers nothing when
   * there are none. With `isFinal` what still shows of them says nothing. Their pages are those of the project, unless `pageOf` has others.
   */
  giveUpWork(edits: readonly Edit[], reason: string, isFinal = false, pageOf = QZ_PagePool.getPage): string | undefined {
    const byComponent = new Map<string, { readonly eid: string; readonly words: string[] }>();
    const losses: Loss[] = [];
    for (const edit of edits) {
      for (const { cid, words } of broughtBy(edit)) {
        const known = byComponent.get(cid)?.words ?? [];
        byComponent.set(cid, { eid: edit.document, words: [...known, ...words] });
      }
      const words = wordsOfTree(edit);
      if (words) losses.push({ words });
    }
    for (const [cid, { eid, words }] of byComponent) {
      const page = pageOf(eid);
      const component = page?.getComponentByCID(cid);
      if (page && component) losses.push(lossOf(page, component, words, isFinal));
      else if (words.length > 0) losses.push({ words: words.join('\n') });
    }
    return loseWork(this.editor, reason, losses);
  },

  /**
   * An earlier window of the user has left this page with edits that the service did not have: their words in something that others have
   * deleted since are offered.
   */
  async offerLeft({ eid, data, edits = [] }: PageDraft): Promise<void> {
    const page = QZ_PagePool.getPage(eid);
    const brought = edits.flatMap(broughtBy);
    if (!page || brought.length === 0) return;
    const { readVersion } = await import('../canvas/project/versions.ts');
    const version = await readVersion(data, eid);
    await this.whenFetched([page]);
    const losses = [...new Set(brought.map(({ cid }) => cid))].flatMap((cid) => {
      const component = version.getComponentByCID(cid);
      if (!component) return [];
      const words = brought.flatMap((each) => (each.cid === cid ? each.words : []));
      const loss = watch(page, component, words, true)();
      // It can come back as itself.
      if (loss?.component) version.removeComponent(component.eid);
      return loss ?? [];
    });
    loseWork(this.editor, deletedByOthers, losses);
  },

  /** The service knows less than these pages show or showed, as after the way back from a backup. With `isFinal` what still shows says nothing. */
  offerShown(pages: readonly QZ_Page[], reason = wentBack, isFinal = false): string | undefined {
    const losses = pages.flatMap((page) => this.componentsOf(page).map((component) => lossOf(page, component, [], isFinal)));
    return loseWork(this.editor, reason, losses, reason === wentBack);
  },

  /** What a page shows, or of one that is not at hand any more, what this window has written in. */
  componentsOf(page: QZ_Page): readonly QZ_Component[] {
    return this.dropped.get(page) ?? page.childComponents.data;
  },

  /** Whether what a page shows is still about to change by what has happened already. */
  isUnsettled(page: QZ_Page): boolean {
    const isWaiting = this.isInStep && this.own.of(page.eid).length > 0;
    return this.renewing.has(page) || this.held.has(page.eid) || this.refused.length > 0 || isWaiting;
  },
} satisfies ThisType<RoomController>;

const textsOf = ({ e2xml }: QZ_Component) =>
  Object.values(e2xml.settings.properties).flatMap((value) => (typeof value === 'string' && value.length > 1 ? value : []));

/** What a component says, with words of it that it does not say aloud. */
export function textOf(component: QZ_Component, words: readonly string[] = []): string {
  const content = saidContentOf(component);
  const text = content ? leavesOf(content).join('\n') : writtenText(component);
  const stored = textsOf(component).join('\n');
  const said = heldIn(text, words);
  return [text, ...[...heldIn(stored, words)].filter((each) => !said.has(each))].join('\n');
}

/** The component that stands there now; nothing when its page has gone, too. */
const present = ({ eid }: QZ_Page, cid: string) => QZ_PagePool.getPage(eid)?.getComponentByCID(cid) ?? null;

/** Those of some words that a component lacks now; nothing when it is not there any more. */
export function missingIn(page: QZ_Page, cid: string, words: readonly string[]): string[] | undefined {
  const now = present(page, cid);
  const held = now && heldIn(textsOf(now).join('\n'), words);
  return held ? words.filter((each) => !held.has(each)) : undefined;
}

/** Texts that were brought one after the other, each once: what was written on later is in its last state. */
export function withoutBegun(texts: readonly string[]): string[] {
  const kept = new Set<number>();
  // Whatever goes on from a text comes right before it in this order.
  const order = texts
    .map((text, index) => ({ text, index }))
    .sort((one, other) => Number(one.text < other.text) - Number(one.text > other.text) || other.index - one.index);
  const goingOn: { readonly text: string; readonly last: number }[] = [];
  for (const { text, index } of order) {
    let last = index;
    while (goingOn.at(-1)?.text.startsWith(text)) last = Math.max(last, goingOn.pop()?.last ?? 0);
    if (last === index) kept.add(index);
    goingOn.push({ text, last });
  }
  return texts.filter((_, index) => kept.has(index));
}

/**
 * Answers what has become of the words of this window in a component since: nothing when all of them are there. With `isReplaced` another
 * object stands for the same component by then.
 */
function watch(page: QZ_Page, component: QZ_Component, words: readonly string[], isReplaced: boolean): () => Loss | undefined {
  const { cid } = component;
  const texts = textsOf(component);
  const lostFrom = component.watchWords?.(words);
  return () => {
    const before = heldIn(texts.join('\n'), words);
    const watched = words.filter((each) => before.has(each));
    const missing = () => {
      const [lost, now] = [missingIn(page, cid, watched), present(page, cid)];
      const gone = (now && lostFrom?.(now)) ?? [];
      if (!lost || gone.length === 0) return lost;
      const all = new Set([...lost, ...gone]);
      return watched.filter((each) => all.has(each));
    };
    const lost = missing();
    if (lost?.length === 0) return undefined;
    const isThere = () => missing()?.length === 0;
    // What others have changed within it has not taken its place.
    if (lost && (isReplaced || present(page, cid) === component)) return { page, words: withoutBegun(lost).join('\n'), isThere };
    return { page, component, words: textOf(component, watched), isThere };
  };
}

export function lossOf(page: QZ_Page, component: QZ_Component, brought: readonly string[], isFinal: boolean): Loss {
  const words = textOf(component, brought);
  const saysIt = (now: QZ_Component) => holdsWords(textOf(now, brought), words);
  const isThere = () => {
    const now = present(page, component.cid);
    return now !== null && (saysIt(now) || broughtBeside(page, component).some(saysIt));
  };
  return { page, component, words, ...(!isFinal && { isThere }) };
}

/** What stands where a colleague who was offered the same has brought it back, beside another state of it. */
const broughtBeside = ({ eid }: QZ_Page, { NAME, x, y }: QZ_Component): QZ_Component[] =>
  QZ_PagePool.getPage(eid)?.childComponents.data.filter((each) => each.NAME === NAME && each.x === x + beside && each.y === y + beside) ??
  [];
