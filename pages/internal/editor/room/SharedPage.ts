import { isPlainData } from '#contract/plain-data.ts';
import type { Act } from '#contract/rooms/acts.ts';
import type { Change } from '#contract/rooms/changes.ts';
import type { Edit, EditFields, NumberedEdit } from '#contract/rooms/edits.ts';
import { type Reordering, reorder } from '#contract/rooms/reorder.ts';
import { singleMoves } from '#contract/rooms/single-moves.ts';
import { afterDueEdits } from '../model/due-edits.ts';
import { takePageSize } from '../model/page-size.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { applyChange } from '../model/sharing/apply-change.ts';
import { loadKindsIn, makeAhead } from '../model/sharing/copied-items.ts';
import { actOf, isMerged, isWords, settledPatch, valueAfter, valueAfterCrossing, valueWithout, workOut } from '../model/sharing/merge.ts';
import { spellOut } from '../model/sharing/spell-out.ts';
import { changeBelowPreview, valueBelowPreview } from '../model/undo/step.ts';
import type { OwnEdits } from './OwnEdits.ts';
import { passOver, tooDeep } from './pass-over.ts';
import { addedBy, isProperty, withoutOverwritten } from './writes.ts';

/** A component in which several people act at once, as voters do. */
export interface ActingComponent {
  /** The service has refused an act of this window, since others came first. With `isFollowed` more of them are on the way. */
  doAgain(act: Act, isFollowed: boolean): void;
}

/** A text in which several have written at once. */
export interface JoinedText {
  readonly component: QZ_Component;
  readonly name: string;
  /** When others have last written there. */
  readonly at: number;
}

/**
 * A loaded page that follows its co-editors. It shows all edits in the service's order, and after them those of this window that the
 * service has not numbered yet: whatever these have written stays when an older edit arrives.
 */
export class SharedPage {
  /** The last numbered edit that has changed the page. */
  changedAt = 0;
  /** What was not written one after the other, or by another rule: not all may show the same there. */
  joined = new Map<string, JoinedText>();
  /** The order as of the last numbered edit, without what this window has done since. */
  private order: string[];

  constructor(
    readonly page: QZ_Page,
    private readonly own: OwnEdits,
    /** The last numbered edit that the page holds. */
    public seq: number,
  ) {
    this.order = idsOf(page);
  }

  /** The service has numbered edits of this window. */
  confirm(seq: number, edits: readonly Edit[]): void {
    this.seq = this.changedAt = seq;
    this.order = edits.flatMap(reorderingsOf).reduce(reorder, this.order);
  }

  /** False for an edit that cannot be applied. `prepare` hears of a change before it is. */
  async take(edit: NumberedEdit, prepare?: (change: Change) => void): Promise<boolean> {
    const isNext = edit.seen !== undefined && edit.seen >= this.seq;
    this.seq = this.changedAt = edit.seq;
    try {
      if (!isPlainData(edit)) throw new TypeError(tooDeep);
      if (edit.cmd === 'bgsync' && !this.isOverwritten('background')) setBackground(this.page, edit);
      if (edit.cmd === 'pageSize' && !this.isOverwritten('page size')) takePageSize(this.page, edit);
      if (edit.cmd !== 'changesync') return true;
      prepare?.(edit.changeobj);
      for (const change of spellOut(this.page, edit.changeobj)) await this.change(change, isNext);
      return true;
    } catch (error) {
      passOver(edit, error);
      return false;
    }
  }

  /** Takes back an act that the service has refused, such as a vote that came too late. False for any other edit. */
  withdraw(edit: Edit): boolean {
    const change = edit.cmd === 'changesync' && edit.changeobj;
    if (!change || !isProperty(change) || !actOf(change)) return false;
    const { cid, propName } = change;
    const component: (QZ_Component & Partial<ActingComponent>) | null | undefined = this.page.getComponentByCID(cid);
    const later = this.ownProperties(edit.number).filter((each) => each.cid === cid && each.propName === propName);
    const value = component && valueWithout(component, change, later);
    if (typeof value !== 'string') return false;
    component?.e2xml.setProperty(propName, value);
    component?.doAgain?.(actOf(change) as Act, later.length > 0);
    return true;
  }

  /** Does again what this window had done to the page before it was fetched anew. */
  async repeat(edits: readonly Edit[]): Promise<void> {
    for (const edit of edits) {
      if (edit.cmd === 'bgsync') setBackground(this.page, edit);
      if (edit.cmd === 'pageSize') takePageSize(this.page, edit);
      if (edit.cmd === 'changesync') await applyChange(this.page, edit.changeobj);
    }
    this.restack();
  }

  private async change(change: Change, isNext: boolean): Promise<void> {
    if (change.type === 'undoChange') await loadKindsIn(change.components);
    if (isProperty(change) && (this.merge(change, isNext) || actOf(change))) return;
    // Others may move a component that this window has deleted meanwhile: connectors that it leaves behind then end at the new place.
    if (isProperty(change) && this.page.connections.isLost(change.cid)) return applyChange(this.page, change);
    const rest = withoutOverwritten(change, (name) => this.isOverwritten(name));
    if (!rest && isProperty(change)) this.page.getComponentByCID(change.cid)?.followOthers?.(change.propName);
    if (rest && isProperty(rest) && changeBelowPreview(this.page.getComponentByCID(rest.cid), rest.propName, rest.propValue)) return;
    if (rest && rest.type !== 'restackComponents') await applyChange(this.page, rest);
    if (rest?.type === 'removeComponents') rest.cids.forEach(this.freeOwnEnds, this);
    const reordering = reorderingOf(change);
    if (!reordering) return;
    if (rest?.type === 'undoChange') this.writeAgain(new Set(addedBy(rest)));
    this.order = reorder(this.order, reordering);
    this.restack();
  }

  /** Makes what a change brings, or works out what it makes of a long text, before it is taken. */
  async prepare(change: Change): Promise<void> {
    if (!isPlainData(change)) return;
    if (change.type === 'undoChange') await makeAhead(change.components);
    if (!isProperty(change) || actOf(change)) return;
    const { cid, propName } = change;
    const component = this.page.getComponentByCID(cid);
    if (!component?.partlyRead || !isMerged(component, propName)) return;
    await afterDueEdits(() => workOut(component, change, this.ownTo(change), valueBelowPreview(component, propName)));
  }

  private ownTo({ cid, propName }: Change<'propSingle' | 'propArray' | 'propObject'>) {
    return this.ownProperties().filter((each) => each.cid === cid && each.propName === propName);
  }

  /** Merges a change into a text that was changed here too: what this window has done since is done again after it. */
  private merge(change: Change<'propSingle' | 'propArray' | 'propObject'>, isNext: boolean): boolean {
    const { cid, propName } = change;
    const component = this.page.getComponentByCID(cid);
    if (!component || !isMerged(component, propName) || this.isOverwritten(cid)) return false;
    // Other versions may send a number where words stand.
    if (typeof change.propValue !== 'string' && isWords(component, propName)) return false;
    const isShort = change.type === 'propSingle' && change.patchSuffices && change.propValue === undefined;
    if (typeof change.propValue !== 'string' && !isShort) throw new TypeError(`${propName} is no text`);
    const own = this.ownTo(change);
    const isSettled = change.type === 'propSingle' && change.patch === settledPatch;
    // What a window of another version has left here may differ from what its writer has.
    const { patch: _, ...whole } = change as Change<'propSingle'>;
    const value = valueAfterCrossing(component, isSettled && isNext ? whole : change, own, valueBelowPreview(component, propName));
    const isAlike = own.length === 0 && (isShort ? isNext : value === change.propValue);
    const text = `${cid} ${propName}`;
    if (isAlike && isSettled) this.joined.delete(text);
    else if (!isAlike || this.joined.has(text)) this.joined.set(text, { component, name: propName, at: performance.now() });
    if (!changeBelowPreview(component, propName, value)) component.e2xml.setProperty(propName, value);
    component.writtenByOthers++;
    component.followOthers?.(propName);
    return true;
  }

  private ownProperties(after = Number.NEGATIVE_INFINITY) {
    const own = this.own.of(this.page.eid).filter(({ number }) => number > after);
    const changes = own.flatMap((edit) => (edit.cmd === 'changesync' ? (singleMoves(edit.changeobj) ?? edit.changeobj) : []));
    return changes.filter(isProperty);
  }

  /** What this window has joined to something that was gone by then ends where it was drawn, as it will for all others. */
  private freeOwnEnds(cid: string): void {
    for (const connector of this.page.connections.joinedTo(cid)) {
      const isOwn = ['', ' startComp', ' endComp'].some((name) => this.isOverwritten(connector.cid + name));
      if (isOwn) connector.keepEnd?.(cid, () => undefined);
    }
  }

  /** New copies from others lack what this window has written since. */
  private writeAgain(cids: ReadonlySet<string>): void {
    for (const change of this.ownProperties().filter(({ cid }) => cids.has(cid))) {
      const component = this.page.getComponentByCID(change.cid);
      component?.e2xml.setProperty(change.propName, valueAfter(component, change, component.e2xml.settings.properties[change.propName]));
    }
  }

  private restack(): void {
    const own = this.own.of(this.page.eid).flatMap(reorderingsOf);
    const present = idsOf(this.page);
    const order = new Set([...own.reduce(reorder, this.order), ...present]);
    const components = [...order].flatMap((cid) => this.page.getComponentByCID(cid) ?? []);
    if (components.some(({ cid }, index) => cid !== present[index])) this.page.setOrder(components);
  }

  private isOverwritten(name: string): boolean {
    return this.own.overwrites(this.page.eid, name);
  }
}

const idsOf = ({ childComponents }: QZ_Page) => childComponents.data.map(({ cid }) => cid);

const reorderingsOf = (edit: Edit) => (edit.cmd === 'changesync' ? (reorderingOf(edit.changeobj) ?? []) : []);

function reorderingOf(change: Change): Reordering | undefined {
  if (change.type === 'removeComponents') return { removed: change.cids };
  if (change.type === 'removeConnectorPath') return { removed: [change.cid] };
  if (change.type === 'undoChange') return { added: addedBy(change) };
  return change.type === 'restackComponents' ? change : undefined;
}

function setBackground(page: QZ_Page, { pageoverride, pagecolor }: EditFields['bgsync']): void {
  if (typeof pageoverride !== 'boolean' || typeof pagecolor !== 'string') throw new TypeError('This is no background');
  Object.assign(page, { overrideBackground: pageoverride, backgroundColor: pagecolor });
}
