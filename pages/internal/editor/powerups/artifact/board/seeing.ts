/*
 * Answers what is selected on the board and how a linked item can be played. Reading the selection
 * passes the user's permission first and then links the matching items for viewing only, while
 * playing relies on a link that is already there.
 */
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { MAX_ITEMS, type Operation } from './ArtifactBoard.ts';
import { kindMatch } from './kinds.ts';
import { Refused } from './Refused.ts';

/** A kind that can be played, such as a prototype. */
interface Playable {
  getPlayInfo?(options: { readonly test: boolean }): {
    readonly url?: unknown;
    readonly width?: unknown;
    readonly height?: unknown;
    readonly device?: unknown;
  } | null;
}

/**
 * Takes whatever an application sends. Anything but a list gives an empty one, which `kindMatch`
 * reads as any kind.
 */
export const textsIn = (list: unknown): readonly string[] =>
  Array.isArray(list) ? list.filter((each): each is string => typeof each === 'string') : [];

export const selection: Operation<'selection'> = async (board, { kinds }, gesture) => {
  await board.permit('selection', gesture);
  const asked = textsIn(kinds);
  // Read after the permission, so what counts is the selection at that time, not at the time of
  // asking.
  const items = board
    .selectedComps()
    .filter((component) => kindMatch(component, asked))
    .slice(0, MAX_ITEMS);
  if (items.length > 0) board.addLinks(items, false, false);
  return { items: board.show(items) };
};

/** Tells an application from now on what is selected, or no more. Only the first needs the user's permission. */
export const watchSelection: Operation<'watchSelection'> = async (board, given, gesture) => {
  // Only an explicit false stops it; a missing value starts it.
  const on = given.on !== false;
  if (on) await board.permit('watchSelection', gesture);
  board.events.followSelection(on);
  return { on };
};

export const play: Operation<'play'> = (board, { cid, test }) => playInfo(board.mustLink(cid)[1], test === true);

/** What plays an item somewhere else needs. */
export function playInfo(component: QZ_Component & Playable, test: boolean) {
  // A kind without `getPlayInfo` ends up here as undefined and is refused like one without an
  // address.
  const info = component.getPlayInfo?.({ test });
  if (typeof info?.url !== 'string' || info.url === '') throw new Refused('not-playable');
  const { url, width, height, device } = info;
  // 12.6 becomes 13; a text such as "300", or NaN, becomes 0.
  const whole = (length: unknown) => (typeof length === 'number' && Number.isFinite(length) ? Math.round(length) : 0);
  return { url, width: whole(width), height: whole(height), device: String(device ?? '') };
}
