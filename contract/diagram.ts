import { assetPath } from './artwork.ts';
import { recordsIn, scalarText } from './plain-data.ts';

/** A diagram as models and agents write it, whatever draws it: only what there is, and what leads where. */
export interface Diagram {
  readonly title: string;
  /** "flowchart", "database", "sequence", or the provider of a cloud. */
  readonly diagramType: string;
  /** The steps; in a sequence those who take part, in a database the tables. */
  readonly nodeDataArray: readonly DiagramNode[];
  /** The lines between them; in a sequence the messages, from the first to the last. */
  readonly linkDataArray: readonly DiagramLink[];
  /** The maker of the diagram has placed all of it: each node has a `place`. */
  readonly serverLayout?: true;
}

/** What a step of a flow chart can be, with the picture that shows it. */
const figureShapes = {
  step: assetPath('shapes', 'general', 'process.svg'),
  question: assetPath('shapes', 'general', 'decision.svg'),
  end: assetPath('shapes', 'general', 'start_end.svg'),
};
export type DiagramFigure = keyof typeof figureShapes;
export const figures = Object.keys(figureShapes) as [DiagramFigure, ...DiagramFigure[]];

/** What each is filled with, unless somebody wants another colour. */
const tints: Readonly<Record<DiagramFigure, string>> = { step: '#e6f0fb', question: '#fdf1d3', end: '#dff3e7' };
export const tintOf = (figure: DiagramFigure): string => tints[figure];

export const figureShapeOf = (figure: DiagramFigure): string => figureShapes[figure];
export const figureOf = (shape: unknown): DiagramFigure | undefined => figures.find((figure) => shape === figureShapes[figure]);

export interface DiagramNode {
  readonly key: string;
  readonly text: string;
  /** The figure of a step; where it is missing, it follows from the links. */
  readonly figure?: DiagramFigure;
  /** What a step is filled with, "#rrggbb". Without one that follows from its figure. */
  readonly color?: string;
  readonly isGroup?: boolean;
  /** The key of the group that it lies in. */
  readonly group?: string;
  /** The middle of the node in a diagram that comes placed, or the corner of a group, and the size if there is one. */
  readonly place?: { readonly x: number; readonly y: number; readonly width?: number; readonly height?: number };
  /** The columns of a table. */
  readonly columns?: readonly { readonly name: string; readonly type: string }[];
}

export interface DiagramLink {
  readonly from: string;
  readonly to: string;
  readonly text: string;
  /** The message of a sequence answers an earlier one. */
  readonly isAnswer?: boolean;
}

/** What frames call the kind of diagram that they hold, with the `aitype` that asks for one. */
export const diagramKinds = {
  flow: 'genflow',
  cloudarchitecture: 'gencloudarchitecture',
  dbdiagram: 'gendbdiagram',
  sequence: 'gensequence',
} as const;
export type DiagramKind = keyof typeof diagramKinds;

/** The shape pack of each provider of a cloud. */
export const cloudPacks: Readonly<Record<string, string>> = {
  aws: 'aws6',
  azure: 'azure',
  gcloud: 'google-cloud',
  kubernetes: 'kubernetes',
  oracle: 'oracle-cloud',
  cisco: 'cisco',
  sap: 'sap',
  sapbtp: 'sapbtp',
};

export const kindOfDiagram = (diagramType: string): DiagramKind => {
  if (diagramType === 'database') return 'dbdiagram';
  if (diagramType === 'sequence') return 'sequence';
  return Object.hasOwn(cloudPacks, diagramType) || diagramType === 'cloud' ? 'cloudarchitecture' : 'flow';
};

/** Takes only what can be drawn of a diagram from outside. Rejects one without nodes. */
export function readDiagram(given: unknown): Diagram {
  const { title, diagramType, nodeDataArray, linkDataArray, serverLayout } = Object(typeof given === 'string' ? JSON.parse(given) : given);
  const nodes = new Map(recordsIn(nodeDataArray).flatMap((node) => (isKey(node.key) ? [[String(node.key), node] as const] : [])));
  const isInside = (key: string, group: string) => {
    const seen = new Set<string>();
    for (let next: string | undefined = group; next !== undefined && !seen.has(next); next = groupOf(nodes.get(next))) {
      if (next === key) return true;
      seen.add(next);
    }
    return false;
  };
  const read = ([key, node]: readonly [string, Record<string, unknown>]): DiagramNode => {
    const group = groupOf(node);
    const lies = group !== undefined && nodes.get(group)?.isGroup === true && !isInside(key, group);
    const columns = recordsIn(node.columns).map(({ name, type }) => ({ name: scalarText(name), type: scalarText(type) }));
    return {
      key,
      text: scalarText(node.text),
      ...(isFigure(node.figure) && { figure: node.figure }),
      ...(isColor(node.color) && { color: node.color.toLowerCase() }),
      ...(node.isGroup === true && { isGroup: true }),
      ...(lies && { group }),
      ...(serverLayout === true && { place: readPlace(node) }),
      ...(columns.length > 0 && { columns }),
    };
  };
  if (nodes.size === 0) throw new TypeError('A diagram needs nodes');
  return {
    title: scalarText(title),
    diagramType: scalarText(diagramType).toLowerCase() || 'flowchart',
    ...(serverLayout === true && { serverLayout }),
    nodeDataArray: [...nodes].map(read),
    linkDataArray: recordsIn(linkDataArray)
      .map(({ from, to, text, isAnswer }) => ({
        from: String(from),
        to: String(to),
        text: scalarText(text),
        ...(isAnswer === true && { isAnswer }),
      }))
      .filter(({ from, to }) => nodes.has(from) && nodes.has(to)),
  };
}

/** A place is written as "x y". */
function readPlace({ loc, width, height }: Record<string, unknown>): NonNullable<DiagramNode['place']> {
  const [x = 0, y = 0] = scalarText(loc)
    .split(' ')
    .map((part) => Number.parseFloat(part) || 0);
  const lengths = Object.entries({ width, height }).map(([name, length]) => [name, Math.round(Number(length))] as const);
  return { x, y, ...Object.fromEntries(lengths.filter(([, length]) => length > 0)) };
}

const isFigure = (figure: unknown): figure is DiagramFigure => figures.some((each) => each === figure);
const isColor = (color: unknown): color is string => typeof color === 'string' && /^#[0-9a-f]{6}$/i.test(color);
const isKey = (key: unknown) => typeof key === 'number' || (typeof key === 'string' && key !== '');
const groupOf = (node: Record<string, unknown> | undefined) => (isKey(node?.group) ? String(node?.group) : undefined);
