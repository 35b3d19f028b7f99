import { truncateMessage } from '#common/utils/text.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import { isGroup, isLocked, type Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { markedOn } from '../../model/riding.ts';
import { displayTitleOf, getCompText, kindTitleOf, layerId, writtenText } from './layers.ts';

/** A component or a group as one names it to somebody who cannot see it: by all of its words, and by where it lies. */
export function toldOwner(owner: Owner): Told {
  const frame = frameAround(owner);
  const marked = !isGroup(owner) && owner.tip && owner.onPage && markedOn(owner.onPage).get(owner);
  const state = [
    marked ? `on ${toldItems([marked])}` : frame && `in ${frame}`,
    !isGroup(owner) && joinedBy(owner),
    !isGroup(owner) && owner.getState?.(),
    isLocked(owner) && 'locked',
  ].filter(Boolean);
  const kind = isGroup(owner) ? 'Group' : kindTitleOf(owner);
  const words = wordsOf(owner);
  return { id: layerId(owner), words: [words || kind, ...state].join(', '), kind: words && words !== kind ? kind : 'element' };
}

/** What a command is about, in a few words. */
export const toldItems = ([item, ...others]: readonly Owner[]): string =>
  item && others.length === 0 ? wordsOf(item) || (isGroup(item) ? 'Group' : kindTitleOf(item)) : `${others.length + 1} elements`;

/** The title of the frame that holds it. */
export function frameAround(owner: Owner): string | undefined {
  const [component] = isGroup(owner) ? owner.components : [owner];
  const frame = component?.onPage?.frames?.ownerOf(component);
  return frame && (displayTitleOf(frame) || kindTitleOf(frame));
}

/** What a connector leads from and to, and what a shape is connected to. */
function joinedBy({ onPage: page, cid, joinedIds }: QZ_Component): string | undefined {
  if (!page) return undefined;
  const nameOf = (id: string) => {
    const shape = page.getComponentByCID(id) ?? page.groupManager.getGroupByID(id);
    return shape ? truncateMessage(toldItems([shape]), 40) : 'nothing';
  };
  if (joinedIds) return `from ${joinedIds.map(nameOf).join(' to ')}`;
  const others = new Set(page.connections.joinedTo(cid).flatMap(({ joinedIds = [] }) => joinedIds.filter((id) => id !== cid)));
  return others.size > 0 ? `connected to ${[...others].map(nameOf).join(', ')}` : undefined;
}

function wordsOf(owner: Owner): string {
  if (isGroup(owner)) return owner.groupname || owner.components.map(wordsOf).filter(Boolean).join(', ');
  const name = getCompText(owner);
  const written = owner.compname ? '' : writtenText(owner).replace(/\s+/g, ' ').trim();
  return owner.compname || written || displayTitleOf(owner) || (name === kindTitleOf(owner) ? '' : name);
}
