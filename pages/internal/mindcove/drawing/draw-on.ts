/*
 * Carries out one drawing on an open board: it waits for the room, puts the content in, lets it
 * settle, saves, and may then take a picture. The content takes one of three paths: items are
 * placed directly, an update has the AI change a component that is there, and made content goes to
 * the AI tools. Direct placing does its waiting first and then makes its changes in one
 * QZ_ChangeManager edit. Looking up an existing component can switch the page that the editor
 * shows, and the picture is taken of the page shown by then.
 */
import type { AutomationFields } from '#contract/automations/calls.ts';
import type { RunDrawing } from '#contract/automations/drawing.ts';
import { type ItemPlacing, type PlacedItem, placings } from '#contract/automations/placing.ts';
import { componentOf, madeTypeOf } from '#contract/automations/types.ts';
import { markupOf } from '#contract/markup.ts';
import { tableFromGrid } from '#contract/powerups/boardtable.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { drawSheetPicture } from '#editor/canvas/sheets/draw-sheet.ts';
import { itemsSheet } from '#editor/canvas/sheets/sheets.ts';
import { shrinkToBox } from '#editor/components/base/fitting-size.ts';
import type { Generated } from '#editor/components/base/GeneratingToolbar.ts';
import type { QZ_Note2 } from '#editor/components/notes/QZ_Note2.ts';
import { whenSettled } from '#editor/generating/batch/settle.ts';
import { changeContent } from '#editor/generating/change-content.ts';
import { loadAITools } from '#editor/generating/load-ai-tools.ts';
import { obstacleIn } from '#editor/generating/obstacle.ts';
import { roomFor } from '#editor/generating/place-freely.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import { QZ_PagePool } from '#editor/model/QZ_PagePool.ts';
import type { PowerUp } from '#editor/powerups/base/PowerUp.ts';
import type { QZ_BoardTable_ID } from '#editor/powerups/boardtable/QZ_BoardTable_ID.ts';

type Drawn = Pick<AutomationFields<'enddrawing'>, 'itemIds' | 'picture' | 'credits'>;

/**
 * Allows the call on whatever component was made; one without the method is passed over by the
 * optional call.
 */
type Pollable = QZ_Component & { startPollAction?(): void };

/** How long a window may take to join the room, in milliseconds. */
const joinTime = 15_000;
/**
 * The gap added to a note's width and height to get the step from one note to the next.
 */
const between = 24;

/** Puts what was made onto the board, and saves it. Rejects with a sentence for the user. `beginPicture` runs before a picture is taken, where one is wanted. */
export async function drawOn(
  editor: EditorController,
  what: RunDrawing['what'],
  beginPicture: false | (() => Promise<void>),
): Promise<Drawn> {
  // This also returns quietly when the editor's lifetime has ended, so joining is no proof that
  // the board is usable; the checks below still have to follow.
  await whenJoined(editor);
  const problem = editor.loadingProblem?.message || obstacleIn(editor);
  if (problem || !editor.page) throw new Error(problem || 'The board could not be opened.');
  // Has to be read before the work starts, since the cost of an update is the difference from this
  // value.
  const before = qz_main.rtc?.aiCredits?.availableCredits ?? 0;
  const components = await put(editor, editor.page, what);
  if (components.length === 0) throw new Error('There was nothing to draw in this.');
  await whenSettled(components, editor.lifetime);
  // Nobody is there who would start a poll.
  for (const component of components) if (what.kind === 'made') (component as Pollable).startPollAction?.();
  // Saving follows the start of the polls, so that what starting them changes is saved too, and
  // precedes the picture, so that a failing picture does not cost the drawing.
  await editor.saveFirst();
  if (beginPicture) await beginPicture();
  const picture = beginPicture && (await pictureOf(editor, components));
  // With 120 credits before and 113 after, an update reports 7. A balance that has risen meanwhile
  // gives 0 instead of a negative cost, and so does one that can no longer be read. The other
  // kinds report 0.
  const credits = what.kind === 'update' ? Math.max(0, before - (qz_main.rtc?.aiCredits?.availableCredits ?? before)) : 0;
  return { itemIds: components.map(({ cid }) => cid), credits, ...(picture && { picture }) };
}

function put(editor: EditorController, page: QZ_Page, what: RunDrawing['what']): Promise<readonly QZ_Component[]> {
  if (what.kind === 'items') return place(editor, page, what);
  if (what.kind === 'update') return update(editor, what);
  return loadAITools(editor).then((tools) => tools.showResults(what.made, page));
}

/** Has the AI write a component anew, or add what is new to it. */
async function update(
  editor: EditorController,
  { itemId, how, wish }: Extract<RunDrawing['what'], { kind: 'update' }>,
): Promise<QZ_Component[]> {
  // The lookup may switch pages, so it comes before the change. The rest of the wish, without its
  // prompt, is passed on beside the text.
  const component = (await find(editor, itemId)) as Generated;
  const task = how === 'add' ? 'Keep all that is there, and add only what is new.' : 'Write all of it anew.';
  const { prompt, ...more } = wish;
  await changeContent(component, `${prompt}\n\n${task}`, more, editor.lifetime);
  return [component];
}

/** Items go in as they are: each as a note, or all into one component. */
async function place(
  editor: EditorController,
  page: QZ_Page,
  { type, items, itemId, title = '' }: Extract<RunDrawing['what'], { kind: 'items' }>,
): Promise<QZ_Component[]> {
  const placing = placings[type];
  const made = madeTypeOf(type);
  if (!placing || !made) throw new Error('This can no longer be placed on a board.');
  if (placing.each) return placeNotes(editor, page, items);
  // With an itemId the items join a component that is already on the board; without one a new
  // component is made. The check below stops both a missing component and one whose document is
  // undefined.
  const component = (itemId ? await find(editor, itemId) : await editor.newComponent(componentOf(made) ?? '')) as PowerUp | null;
  if (component?.document === undefined) throw new Error('The component cannot be read.');
  // Being undefined marks an existing component: it is then neither added to the page nor moved,
  // and its table gets rows instead of being replaced.
  const room = itemId ? undefined : await roomFor(editor, page, component);
  // Contains no await, so the whole change happens within the edit call below. The place is asked
  // for last, with the size that the component has once it is filled.
  const put = () => {
    if (room) page.addComponent(component);
    if (placing.add) addItems(component, items, placing.add, itemId ? undefined : (document) => placing.begin?.(document, title));
    else addRows(component as QZ_BoardTable_ID, items, room !== undefined);
    const at = room?.(component.width, component.height);
    // moveBy takes a distance, not a position: a component at x 40 that belongs at x 100 moves by
    // 60.
    if (at) component.moveBy(at.x - component.x, at.y - component.y);
  };
  // An existing component may lie on another page than the one passed in, because the lookup can
  // have switched pages; the edit must name the page it is really on.
  QZ_ChangeManager.edit([component], put, { page: component.onPage ?? page });
  return [component];
}

/**
 * Reads the component's data into a document, changes that document in place, and stores it once
 * at the end; without the last step the changes would not reach the component. For a new component
 * begin runs before the first item, so the items land in a document that already has its title.
 */
function addItems(
  component: PowerUp,
  items: readonly PlacedItem[],
  add: NonNullable<ItemPlacing['add']>,
  begin?: (document: never) => void,
): void {
  const document = component.readText(component.data);
  begin?.(document as never);
  for (const item of items) add(document as never, item);
  component.storeDocument(document);
}

/** The columns of a new table are called as the user has named them. */
function addRows(table: QZ_BoardTable_ID, items: readonly PlacedItem[], isNew: boolean): void {
  const people = table.getMembers();
  if (!isNew) return void table.change('addrows', { rows: items, people });
  // The first item decides the columns. Items { Name: 'A', Due: 'May' } and { Name: 'B' } give the
  // columns Name and Due, and the second row is 'B' and an empty cell.
  const columns = Object.keys(items[0] ?? {});
  const rows = items.map((item) => columns.map((name) => item[name] ?? ''));
  // Only the headings are trimmed. The cells above are looked up by the untrimmed names, since
  // those are the keys of the items.
  table.change('replace', { table: tableFromGrid([columns.map((name) => name.trim()), ...rows], table.document?.style, people) });
}

/** Places notes in rows of five. */
async function placeNotes(editor: EditorController, page: QZ_Page, items: readonly PlacedItem[]): Promise<QZ_Component[]> {
  const notes = (await Promise.all(items.map(() => editor.newComponent('QZ_Note2')))).filter((note) => note !== null);
  const [first] = notes;
  if (!first) return [];
  // The first note gives the step for the whole grid, which takes new notes to be of equal size.
  const [width, height] = [first.width + between, first.height + between];
  const room = await roomFor(editor, page);
  const add = () => {
    // Room is sought for the block as a whole, so the notes stay together: seven notes ask for
    // five steps across and two down.
    const { x, y } = room(Math.min(5, notes.length) * width, Math.ceil(notes.length / 5) * height);
    for (const [index, note] of notes.entries()) {
      Object.assign(note, { text: markupOf(items[index]?.text ?? '') });
      // The note with index 6 lands in the second column of the second row, as 6 % 5 is 1 and 6 /
      // 5 rounds down to 1.
      note.moveBy(x + (index % 5) * width - note.x, y + Math.floor(index / 5) * height - note.y);
      page.addComponent(note);
      // Comes after the text has been set, because the text decides how far the font must shrink.
      shrinkToBox(note as QZ_Note2);
    }
  };
  QZ_ChangeManager.edit(notes, add, { page });
  return notes;
}

/**
 * Goes through the pages in order, loading each before asking it for the component, and stops at
 * the first match. Folders are skipped. The page of the match is then shown, which makes it the
 * editor's current page for the picture.
 */
async function find(editor: EditorController, cid: string): Promise<QZ_Component> {
  for (const page of QZ_PagePool.getPages().data) {
    if (page.folder) continue;
    await editor.loadPage(page);
    const component = page.getComponentByCID(cid);
    if (!component) continue;
    if (page !== editor.page) await editor.viewPage(page);
    return component;
  }
  throw new Error('The component that it keeps up to date is no longer on the board.');
}

/**
 * Looks every 50 milliseconds whether the room is in step, and rejects once joinTime has passed.
 * An ended lifetime stops the waiting without an error.
 */
async function whenJoined({ lifetime }: EditorController): Promise<void> {
  const end = performance.now() + joinTime;
  while (!qz_main.rtc?.isInStep && !lifetime.aborted) {
    if (performance.now() > end) throw new Error('The board could not be reached.');
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

/**
 * Reads editor.page only now, as an update may have moved to another page since drawing began. The
 * result is bare base64, without a data URL prefix.
 */
async function pictureOf(editor: EditorController, components: readonly QZ_Component[]): Promise<string> {
  const { bytes } = await drawSheetPicture(editor, itemsSheet(components, editor.page as QZ_Page));
  return bytes.toBase64();
}
