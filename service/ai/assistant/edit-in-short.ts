import { type BoardEdit, drawnKinds } from '#contract/ai/board-work.ts';
import { htmlEncode, markupOf } from '#contract/markup.ts';
import { inkOn } from '#contract/powerups/design.ts';
import { filledIn } from '../writer.ts';

interface Short {
  /** New things, and changes of those that are there, by their ids. */
  readonly c: readonly object[];
  readonly removed: readonly string[];
}

/** What a model wants to have changed, in the short form in which components travel. `find` knows things by their numbers. */
export function editInShort(
  { add = [], change = [], remove = [], connect = [] }: BoardEdit,
  find: (id: number) => { readonly cid: string; readonly type: string },
): Short {
  const names = new Set(add.flatMap(({ name }) => name ?? []));
  const end = (of: number | string) => (typeof of === 'string' && names.has(of) ? { id: `new ${of}` } : { id: find(Number(of)).cid });
  const c = [
    ...change.map(({ id, ...looks }) => {
      const { cid, type } = find(id);
      return { id: cid, ...fieldsOf(type, looks) };
    }),
    ...add.map(({ kind, name, ...looks }) => {
      const type = drawnKinds[kind];
      // A field comes with words in it that nobody has wished.
      return { t: type, ...(kind.startsWith('text ') && { text: '' }), ...(name && { id: `new ${name}` }), ...fieldsOf(type, looks) };
    }),
    ...connect.map(({ from, to, text }) => ({ t: 'QZ_ConnectorPath', from: end(from), to: end(to), ...(text && labelled(text)) })),
  ];
  return { c, removed: remove.map((id) => find(id).cid) };
}

type Looks = Partial<Omit<NonNullable<BoardEdit['add']>[number], 'kind' | 'name'>>;

/** Arrows carry their words in the middle. */
const labelled = (text: string) => {
  const id = crypto.randomUUID();
  return { labelCollection: JSON.stringify(text ? [{ id, cid: id, text, percent: 50 }] : []) };
};

/** Letters for which nobody has named a colour stay readable. */
function fieldsOf(type: string, { text, colour, textColour, fontSize, x, y, width: w, height: h }: Looks): object {
  if (type.endsWith('Path'))
    return { ...(text !== undefined && labelled(text)), ...filledIn({ arrowColor: colour, fontColor: textColour, fontSize }) };
  const isInk = /^QZ_(?:Text|Label|Icon|BulletList)/.test(type);
  const ink = textColour ?? (colour && !isInk ? inkOn(colour) : undefined);
  return {
    // What is listed to choose from has lines of its own.
    ...(text !== undefined && { text: type === drawnKinds.dropdown ? htmlEncode(text) : markupOf(text) }),
    ...(colour && (isInk ? { fontColor: colour } : { fc: [colour], ft: 'solid' })),
    ...filledIn({ fontColor: ink, fontSize }),
    ...Object.fromEntries(Object.entries({ x, y, w, h }).filter(([, side]) => side !== undefined)),
  };
}
