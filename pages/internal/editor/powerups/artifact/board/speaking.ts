/*
 * Writes comments and chat messages in the user's name, and reads the comments around an item.
 * Comments need a linked item and take one of two paths, pins where the editor has `pinController`
 * and `commentController` otherwise; chat needs no item. Both ways of writing clean the text and
 * refuse an empty one before they ask for permission, so the user is not asked about nothing.
 */
import { QZ_Permission } from '#common/QZ_Permission.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { cutText } from '#contract/cut-text.ts';
import type { ItemComment } from '#contract/powerups/artifact/board-calls.ts';
import type { ThreadPin } from '#editor/components/pins/ThreadPin.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { Operation, QZ_ArtifactBoard } from './ArtifactBoard.ts';
import { cleanText } from './clean.ts';
import { Refused } from './Refused.ts';

/** How many comments an answer has, and how far off its item a comment may stand. */
const mostComments = 100;
const nearby = 24;

/** Comments on an item in the user's name. On a whiteboard the comment gets a pin, in the wireframing editor a marker, which is no item. */
export const comment: Operation<'comment'> = async (board, given, gesture) => {
  const { editor } = board;
  const [, item] = board.mustLink(given.cid);
  const text = cleanText(String(given.text ?? '').replaceAll(/[<>]/g, ''), 500);
  if (!text) throw new Refused('empty');
  await board.permit('comment', gesture);
  // Near the top right corner, but not outside a small item. An item at 100, 50 of 200 by 100 gets
  // its comment at 260, 80; one only 30 wide gets it at its left edge.
  const place = { x: Math.round(item.x + Math.max(0, item.width - 40)), y: Math.round(item.y + Math.min(30, item.height / 2)) };
  if (!editor.hasFeature('pinController')) {
    const cid = await (await editor.use('commentController'))?.commentAt(place, text);
    if (!cid) throw new Refused('failed');
    return { cid };
  }
  const pin = await (await editor.use('pinController'))?.commentAt(place, text);
  if (!pin) throw new Refused('failed');
  // The pin is an item, so the application gets it linked as its own and may change it.
  board.addLinks([pin], true, true);
  return { cid: pin.cid };
};

export const comments: Operation<'comments'> = async (board, { cid }) => ({ comments: await commentsOn(board, board.mustLink(cid)[1]) });

/** The oldest pins first. */
async function commentsOn({ comp, editor }: QZ_ArtifactBoard, item: QZ_Component): Promise<readonly ItemComment[]> {
  // An item at 100, 50 of 200 by 100 is searched from 76, 26 over 248 by 148.
  const around = { x: item.x - nearby, y: item.y - nearby, width: item.width + 2 * nearby, height: item.height + 2 * nearby };
  // The empty list makes `flatMap` drop an entry without a text. A date that cannot be read gives
  // null, and the comment stays.
  const described = (pin: string, message: unknown, by: string, at: unknown): ItemComment | [] => {
    if (typeof message !== 'string') return [];
    const time = new Date(at as string).getTime();
    return { pin, text: cutText(message, 1000), by: cutText(by.trim(), 80), at: Number.isNaN(time) ? null : time };
  };
  if (!editor.hasFeature('pinController')) {
    const found = (await (await editor.use('commentController'))?.commentsAt((place) => isWithin(place, around))) ?? [];
    // A comment with a `reply` is listed under that id, any other under its own.
    return found
      .flatMap((each) => described(each.reply || (each.id ?? ''), each.message, each.creatorName ?? '', each.createDate))
      .slice(0, mostComments);
  }
  const pins = (comp.onPage?.childComponents.data ?? []).filter(
    (each) => isComment(each) && isWithin(each, around),
  ) as unknown as ThreadPin[];
  // The limit counts single entries, not pins, so it can cut within the entries of one pin. All
  // entries of a pin carry its cid.
  return pins
    .flatMap((pin) =>
      pin.entries.flatMap((entry) =>
        described(pin.cid, entry.message, `${entry.firstName ?? ''} ${entry.lastName ?? ''}`, entry.createDate),
      ),
    )
    .slice(0, mostComments);
}

/**
 * Told by the fields a component has by default, not by the name of its class.
 */
const isComment = (component: QZ_Component): boolean => 'commentJson' in component.defaults;

/**
 * A point on the edge counts as within.
 */
const isWithin = ({ x, y }: Point, box: Box) => x >= box.x && y >= box.y && x <= box.x + box.width && y <= box.y + box.height;

/** Writes to the team's chat in the user's name. */
export const chat: Operation<'chat'> = async (board, given, gesture) => {
  const { editor } = board;
  const text = cleanText(given.text, 1000);
  if (!text) throw new Refused('empty');
  if (!qz_main.rtc || !editor.hasFeature('textChatController')) throw new Refused('not-available');
  if (QZ_Permission.deny(editor.projectObj, 'canChat')) throw new Refused('not-allowed');
  await board.permit('chat', gesture);
  // A missing controller and a message that was not posted give the same refusal.
  if (!(await (await editor.use('textChatController'))?.postPlain(text))) throw new Refused('failed');
  return { ok: true };
};
