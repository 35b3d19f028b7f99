/*
 * Lets an application create, change and remove items on the page around it. Each operation checks
 * its arguments first, then asks through `board.permit`, and checks again afterwards what may have
 * changed during the wait; only then does it write, through `QZ_ChangeManager`. New items go
 * through `place`, which stacks them beside the application with the running offset
 * `board.placeY`. What is not in order ends in a `Refused` with a short reason.
 */
import { QZ_Permission } from '#common/QZ_Permission.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { clamp } from '#contract/clamp.ts';
import { cutText } from '#contract/cut-text.ts';
import { markupOf } from '#contract/markup.ts';
import type { BoardArguments } from '#contract/powerups/artifact/board-calls.ts';
import { growToText } from '#editor/components/base/fitting-size.ts';
import { cover, cropText } from '#editor/components/pictures/crop.ts';
import type { QZ_ImageComp } from '#editor/components/pictures/QZ_ImageComp.ts';
import { isPresent } from '#editor/model/PropertyStore.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { carriedWith, isHeldFast } from '#editor/model/riding.ts';
import { MAX_ITEMS, type Operation, type QZ_ArtifactBoard } from './ArtifactBoard.ts';
import { cleanText, fileRef } from './clean.ts';
import { boardItemType } from './kinds.ts';
import { type NaturalSize, naturalSize } from './natural-size.ts';
import { Refused } from './Refused.ts';

/**
 * Longer text is cut to this length and not refused, both when creating and when updating.
 */
const longestText = 5000;

interface Creatable extends NaturalSize {
  readonly className: string;
}

/** What an application can make, each with its first size. */
const QZ_ARTIFACT_CREATABLE: ReadonlyMap<string, Creatable> = new Map([
  ['image', { className: 'QZ_ImageComp', width: 320, height: 240 }],
  ['sticky_note', { className: 'QZ_Note2', width: 200, height: 200 }],
  ['text', { className: 'QZ_Text', width: 260, height: 60 }],
]);

/**
 * The names of the fields are known, but their values come from the application unchecked.
 */
type Given = Partial<Record<keyof BoardArguments['create'], unknown>>;

export const create: Operation<'create'> = async (board, given, gesture) => {
  // A missing type becomes the word "undefined", which the map does not hold, so it is refused
  // like any unknown type.
  const type = String(given.type);
  const kind = QZ_ARTIFACT_CREATABLE.get(type);
  if (!kind) throw new Refused('bad-type');
  const isPicture = type === 'image';
  const imageID = isPicture ? fileRef(given.image) : '';
  // Bad input is refused before the permission is asked, so the user never has to answer for a
  // call that must fail.
  if (isPicture && !imageID) throw new Refused('bad-image');
  const text = isPicture ? '' : cleanText(given.text, longestText);
  if (!isPicture && !text) throw new Refused('empty');
  await board.permit('create', gesture);
  const natural = isPicture ? await naturalSize(imageID) : undefined;
  const size = sizeOf(given, kind, natural);
  // In a box of other proportions it is cut, and not distorted.
  const crop = natural && wholeNumber(given.height) ? cropText(cover(natural, size), size) : '';
  // The application sends plain text, whereas the component holds markup.
  const content = isPicture ? { imageID, originalEsize: natural ?? size, crop, maintainSize: true } : { text: markupOf(text) };
  const component = await place(board, kind.className, given, { ...content, esize: size });
  board.addLinks([component], true, true);
  return board.show([component])[0] as never;
};

/** A picture keeps its proportions unless the application asks for another height. */
function sizeOf(given: Given, kind: NaturalSize, natural: NaturalSize | undefined): NaturalSize {
  // A width of 0 or an unreadable one takes the kind's first size; any other is brought into 40 to
  // 2000.
  const width = clamp(wholeNumber(given.width) || kind.width, 40, 2000);
  const asked = wholeNumber(given.height);
  // A picture of 1600 × 900 at a width of 320 gets a height of 180.
  const fitting = natural && Math.round((width * natural.height) / natural.width);
  return { width, height: clamp(asked || fitting || kind.height, 30, 2000) };
}

/**
 * More lenient than `isNumber`: "320px" gives 320. Zero means that nothing usable was given.
 */
const wholeNumber = (value: unknown) => Number.parseInt(String(value), 10) || 0;

/**
 * Places items beside the application: where it says, or below the last one. All of it is one undo step; of one that fails nothing stays.
 */
async function place(
  board: QZ_ArtifactBoard,
  className: string,
  given: Given,
  values: { readonly esize: NaturalSize },
): Promise<QZ_Component> {
  const { comp, editor } = board;
  const component = await editor.newComponent(className);
  // Checked after the wait for the component, directly before the page is changed.
  board.mustWrite();
  if (!component) throw new Refused('failed');
  // Undefined is kept apart from 0, because a `dy` of 0 is a place that was asked for and a
  // missing one means stacking.
  const offset = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? clamp(value, -5000, 5000) : undefined);
  const dy = offset(given.dy);
  const x = Math.round(comp.x + comp.width + 40 + (offset(given.dx) ?? 0));
  // With a `dy` of its own the application decides on the place, and the running offset is neither
  // used nor moved on.
  if (dy === undefined) passTaken(board, x);
  const y = Math.round(comp.y + (dy ?? board.placeY));
  const add = () => {
    // The size has to be set first, since the middle of the component is worked out from its width
    // and height in the next step.
    Object.assign(component, values);
    editor.loadNewComponent(component, x + component.width / 2, y + component.height / 2);
    // A group that the user has open, perhaps on the way into the application, is not meant.
    component.GROUPID = '';
    // A height that was asked for stays, even if the text needs more.
    if (!wholeNumber(given.height)) growToText(component);
  };
  // Marks the top of the undo stack, so that a failure can be rolled back to exactly this step.
  const before = comp.onPage?.undo.at(-1);
  try {
    QZ_ChangeManager.edit([component], add);
  } catch (error) {
    // The removal is an edit too and may leave an undo step, so it comes before the stack is
    // trimmed.
    if (component.onPage) QZ_ChangeManager.edit([component], () => editor.removeComponent(component));
    // With an empty stack at the start `before` is undefined, and the loop ends when the stack is
    // empty again.
    while (comp.onPage && comp.onPage.undo.length > 0 && comp.onPage.undo.at(-1) !== before) QZ_ChangeManager.delLastUndo();
    throw error;
  }
  // Only now is the height final, as the component may have grown to its text.
  if (dy === undefined) goBelow(board, component);
  return component;
}

/**
 * Past the application's height, or 400 if that is more, the offset wraps to the top. Beside one
 * of 600, items of 200 start at 0, 224 and 448, and the next at 72.
 */
function goBelow(board: QZ_ArtifactBoard, { height }: QZ_Component): void {
  board.placeY = (board.placeY + height + 24) % Math.max(400, board.comp.height || 0);
}

/** Another window, or an earlier visit, may have put an item just there: the new one would hide it. */
function passTaken(board: QZ_ArtifactBoard, x: number): void {
  const beside = board.linkedItems.flatMap(([{ own }, item]) => (own && Math.round(item.x) === x ? item : []));
  // Each round steps past one item, and there are no more rounds than items, so the wrapping
  // offset cannot keep this going forever.
  for (const _ of beside) {
    // Only an item with the same rounded corner counts as hidden; one that merely overlaps does
    // not.
    const hidden = beside.find((item) => Math.round(item.y) === Math.round(board.comp.y + board.placeY));
    if (!hidden) return;
    goBelow(board, hidden);
  }
}

/**
 * A field that is absent stays as it is on the item. `natural` never comes from the application;
 * `update` fills it in.
 */
interface Change {
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  text?: string;
  image?: string;
  natural?: NaturalSize | undefined;
}

export const update: Operation<'update'> = async (board, given, gesture) => {
  // A call without a list is itself the one item.
  const items: readonly unknown[] = 'items' in given && Array.isArray(given.items) ? given.items : [given];
  if (items.length === 0 || items.length > MAX_ITEMS) throw new Refused('bad-items');
  // The whole plan is read before anything is asked or changed, so a single bad field refuses the
  // entire call.
  const plan = items.map((item) => {
    const fields = Object(item) as Readonly<Record<string, unknown>>;
    const [link, component] = board.mustLink(fields.cid);
    if (!link.edit && !link.own) throw new Refused('not-editable');
    return { component, change: changesFor(component, fields) };
  });
  await board.permit(
    'update',
    gesture,
    plan.map(({ component }) => component),
  );
  // The sizes are fetched beforehand because the edit itself runs without waiting.
  await Promise.all(
    plan.map(async ({ change }) => {
      if (change.image) change.natural = await naturalSize(change.image);
    }),
  );
  // From three items on a revision is kept. It has to come before the last checks, since it waits
  // as well.
  if (plan.length >= 3) await checkpoint(board);
  board.mustWrite();
  // Somebody may have deleted one of them meanwhile.
  const present = plan.filter(({ component }) => isPresent(component));
  // Somebody may have locked one of them, too.
  const isHeld = ({ component, change: { text: _text, image: _image, natural: _natural, ...box } }: (typeof plan)[number]) =>
    Object.keys(box).length > 0 && isHeldFast(component);
  // Being locked stops only changes of place and size; new text or another picture still goes
  // through.
  if (present.some(isHeld)) throw new Refused('bad-change');
  QZ_ChangeManager.edit(present, ({ component, change }) => applyChange(component, change));
  board.editor.followWriting();
  // Items deleted in the meantime are missing from the answer.
  return { items: board.show(present.map(({ component }) => component)) };
};

/** All of an item's changes have to be in order. */
function changesFor(component: QZ_Component, { cid: _cid, ...fields }: Readonly<Record<string, unknown>>): Change {
  const type = boardItemType(component);
  const isFree = !isHeldFast(component);
  // Each reader returns the value to write, or false when the field does not suit this item.
  const read: { readonly [Field in Exclude<keyof Change, 'natural'>]: (value: unknown) => Change[Field] | false } = {
    x: (value) => isFree && isNumber(value) && Math.round(clamp(value, -100_000, 100_000)),
    y: (value) => read.x(value) as number | false,
    width: (value) => isFree && type === 'image' && isNumber(value) && Math.round(clamp(value, 20, 8000)),
    height: (value) => read.width(value) as number | false,
    // Text that is empty after cleaning is refused, so an update cannot blank an item.
    text: (value) => (type === 'text' || type === 'sticky_note') && (cleanText(value, longestText) || false),
    image: (value) => type === 'image' && (fileRef(value) || false),
  };
  const changes = Object.entries(fields).map(([field, value]) => {
    // `hasOwn` keeps inherited names such as "constructor" from being taken for readers; unknown
    // fields are refused.
    const change = Object.hasOwn(read, field) && read[field as keyof typeof read](value);
    // Compared with false itself, because an `x` of 0 is a valid change.
    if (change === false) throw new Refused('bad-change');
    return [field, change] as const;
  });
  if (changes.length === 0) throw new Refused('bad-change');
  return Object.fromEntries(changes);
}

const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

function applyChange(component: QZ_Component, change: Change): void {
  const { x, y, width, height, text, image, natural } = change;
  const [dx, dy] = [(x ?? component.x) - component.x, (y ?? component.y) - component.y];
  // What is carried along moves by the same distance, so it keeps its place relative to the item.
  if ((dx || dy) && component.onPage) for (const each of carriedWith(component.onPage, [component])) each.moveBy(dx, dy);
  // Only the side that was sent changes: 300 × 200 with a width of 600 becomes 600 × 200.
  if (width || height) component.esize = { width: width ?? component.width, height: height ?? component.height };
  if (image) (component as QZ_ImageComp).setPicture({ id: image, ...(natural ?? { width: 0, height: 0 }) }, true);
  if (text === undefined) return;
  Object.assign(component, { text: markupOf(text) });
  growToText(component);
}

/** Keeps the page as it is before much of it changes. Should that fail, an undo still brings it back. */
async function checkpoint({ comp, editor }: QZ_ArtifactBoard): Promise<void> {
  const title = cutText(plainWords(comp.text), 60) || 'artifact';
  if (!comp.onPage || QZ_Permission.deny(editor.projectObj, 'canManageRevisions')) return;
  const revisions = await editor.use('revisionController');
  // A failure is only logged, and the update goes on without the revision.
  await revisions?.keep(comp.onPage, `Before ${title} changes`, false).catch(console.warn);
}

/** Removes an item that the application itself has made. What somebody has locked stays. */
export const remove: Operation<'remove'> = async (board, { cid }, gesture) => {
  const [link, component] = board.linked(cid) ?? [];
  // Stricter than `update`: a link that merely allows editing is not enough to remove the item.
  if (!link?.own || !component) throw new Refused('not-own');
  await board.permit('remove', gesture, [component]);
  // While the permission was awaited, the item may have been deleted or locked.
  if (!isPresent(component) || isHeldFast(component)) throw new Refused('failed');
  QZ_ChangeManager.edit([component], () => board.editor.removeComponent(component));
  board.removeLink(link.cid);
  return { ok: true };
};
