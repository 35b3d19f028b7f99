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
    ...connect.map(({ from, to, text, ...looks }) => ({
      t: 'QZ_ConnectorPath',
      from: end(from),
      to: end(to),
      ...(text && labelled(text)),
      ...arrowIn(looks),
    })),
  ];
  return { c, removed: remove.map((id) => find(id).cid) };
}

type Looks = Partial<Omit<NonNullable<BoardEdit['change']>[number], 'id'>>;

/** Which ends of an arrow have a head. */
const headed = { end: [false, true], start: [true, false], both: [true, true], none: [false, false] } as const;
const ways = { straight: 'line', stepped: 'stepcurve', curved: 'curve' } as const;

function arrowIn({ line, lineColour, heads, way }: Pick<Looks, 'line' | 'lineColour' | 'heads' | 'way'>): object {
  const [start, end] = heads ? headed[heads] : [];
  return {
    ...filledIn({ arrowStyle: line === 'none' ? undefined : line, arrowColor: lineColour, arrowType: way && ways[way] }),
    ...(heads && { arrowHeadStart: start ? 'arrowLeft' : 'noArrowLeft', arrowHeadEnd: end ? 'arrowRight' : 'noArrowRight' }),
  };
}

/** Kinds have one edge or five, which have names of their own. An edge of another colour is one that shows. */
const edgeIn = ({ line, lineColour }: Pick<Looks, 'line' | 'lineColour'>): object =>
  filledIn({ bt: line ?? (lineColour && 'solid'), bc: lineColour, borderColor: lineColour });

/** Arrows carry their words in the middle. */
const labelled = (text: string) => {
  const id = crypto.randomUUID();
  return { labelCollection: JSON.stringify(text ? [{ id, cid: id, text, percent: 50 }] : []) };
};

/** Letters for which nobody has named a colour stay readable. */
function fieldsOf(type: string, looks: Looks): object {
  const { text, colour, textColour, fontSize, x, y, width: w, height: h, bold, align: textAlign, layer, opens } = looks;
  const fw = bold === undefined ? undefined : bold ? 'bold' : 'normal';
  if (type.endsWith('Path'))
    return {
      ...(text !== undefined && labelled(text)),
      ...filledIn({ arrowColor: colour, fontColor: textColour, fontSize, fw, layer }),
      ...arrowIn(looks),
    };
  const isInk = /^QZ_(?:Text|Label|Icon|BulletList)/.test(type);
  const ink = textColour ?? (colour && !isInk ? inkOn(colour) : undefined);
  return {
    // What is listed to choose from has lines of its own.
    ...(text !== undefined && { text: type === drawnKinds.dropdown ? htmlEncode(text) : markupOf(text) }),
    ...(colour && (isInk ? { fontColor: colour } : { fc: [colour], ft: 'solid' })),
    ...filledIn({ fontColor: ink, fontSize, fw, textAlign, layer, opens }),
    ...edgeIn(looks),
    ...Object.fromEntries(Object.entries({ x, y, w, h }).filter(([, side]) => side !== undefined)),
  };
}
