import { z } from 'zod';
import { count, flag, jsonOf, longText, text } from '../shapes.ts';
import { act } from './acts.ts';

/** The replay that a property change comes from; nothing for an edit by the user. */
const action = z.enum(['undo', 'redo', 'metaundo']).nullish();
export type ReplayAction = Exclude<z.output<typeof action>, undefined>;

const number = z.number();
const transform = z.object({ x: number, y: number, width: number, height: number });
/** The values that came of it were sent as records of their own; this one is for versions that expect it. */
const repeats = flag.optional();
/** `isFollowed` is an addition: the values that follow from this one are sent too, so nobody has to work them out. */
const property = z.object({ eid: text, cid: text, propName: text, isFollowed: flag.optional() });
const cursor = z.object({ firstName: text, profileImage: text, clientid: text, left: number, top: number });
/** The centre of the presenter's view in page coordinates, and the zoom factor. */
const view = z.object({ contentCenterX: number, contentCenterY: number, scale: number });
const anyObject = z.custom<object>((value) => typeof value === 'object' && value !== null);

/** New places among all, the lowest first. */
export const places = z.array(z.tuple([text, count]).readonly()).readonly();

/** One component, with its element of the page as text. */
const copiedComponent = z.looseObject({
  GROUP: z.never().optional(),
  componentQueue: z.array(z.looseObject({ componentXML: longText })).readonly(),
});
export type CopiedComponent = { componentQueue: z.output<typeof copiedComponent>['componentQueue'] };

/** A group with all its fields. */
const copiedGroup = z.looseObject({ GROUP: z.literal(true), GROUPID: text });
export type CopiedGroup = z.output<typeof copiedGroup>;

export type CopiedItem = CopiedComponent | CopiedGroup;

const drawStroke = z.object({
  event: z.enum(['mousedown', 'mousemove']),
  x: number,
  y: number,
  origX: number,
  origY: number,
  last_mouseX: number,
  last_mouseY: number,
  STRAIGHT: flag,
  lineWidth: number,
  strokeStyle: text,
  eraseMode: flag,
  drawOpacity: number,
});

/** The fields of every change that co-editors of a page send each other, by its type. */
export const changeShapes = {
  /** `patch` and `act` are additions: what has changed within a JSON text, or what was done to it, for those who merge it. */
  propSingle: property.extend({
    propValue: z.unknown().optional(),
    action,
    patch: longText.optional(),
    /** The patch alone leads to this very text: windows that merge get it without `propValue`, which may be megabytes. */
    patchSuffices: flag.optional(),
    act: act.optional(),
  }),
  propArray: property.extend({ propValue: z.array(z.unknown()).readonly(), arrayType: text }),
  propObject: property.extend({ propValue: anyObject, action }),
  /** An addition: the `ecoordinates` of many, each after its `cid` and `eid`. Windows that don't number edits get single records. */
  moveComponents: z.object({ places: z.array(z.tuple([text, text, anyObject]).readonly()).readonly() }),
  /** The fields of the group that have changed. */
  updateGroup: z.looseObject({ groupId: text, size: flag.optional(), primary: flag.optional(), interactJson: longText.optional() }),
  updateVisibility: z.object({ nodeId: text, shide: flag }),
  lockGroup: z.object({ gid: text }),
  unlockGroup: z.object({ gid: text }),
  moveGroup: z.object({ gid: text, transform, repeats }),
  resetSelectors: z.object({ gid: text }),
  linkGroup: z.object({ gid: text, component: z.looseObject({ link: longText }) }),
  removeSymbols: z.object({ gid: text, sid: text, repeats }),
  /** Components and groups that come to the page. */
  undoChange: z.object({ components: jsonOf(z.array(z.union([copiedGroup, copiedComponent]))), currentGroupEdit: text.nullish() }),
  removeComponents: z.object({ cids: z.array(text).readonly() }),
  restackComponents: z.object({ places }),
  removeConnectorPath: z.object({ cid: text }),
  redrawConnector: z.object({ cid: text, repeats }),
  /** Changes nothing by itself, as a write of the whole `labelCollection` always comes before it. */
  updateConnectorLabel: z.object({ cid: text, lcid: text, labelObj: jsonOf(anyObject) }),
  resizeComponent: z.object({ cid: text, transform, resized: z.literal(true), repeats }),
  updateDraw: z.union([drawStroke, z.object({ event: z.literal('mouseup'), drawOpacity: number })]),
  updateProjectTitle: z.object({ title: text }),
  presenterScroll: z.object({ scrollData: view }),
  presenterZoom: z.object({ zoomData: view }),
  showAllLayers: z.object({ repeats }),
  loadScripts: z.object({ scripts: z.array(text) }),
  /** `isPilot` is an addition, here and in `hideCursor`: the cursor is that of the assistant, which works beside the user. */
  showCursor: cursor.extend({ isPresenter: flag, inFrame: flag.optional(), isPilot: flag.optional() }),
  hideCursor: z.custom<{ isPilot?: boolean }>((value) => typeof value === 'object' && value !== null),
  chatCursor: cursor.extend({ text, isPresenter: flag }),
  /** `userid` is an addition: the members of a team have the same `clientid`. */
  locateCursor: z.object({ to: z.object({ clientid: text.optional(), userid: text.optional() }), reqid: text }),
  locatedCursor: cursor.partial({ left: true, top: true }).extend({ to: text, reqid: text, view: z.unknown() }),
};

export type ChangeFields = { [Type in keyof typeof changeShapes]: z.output<(typeof changeShapes)[Type]> };

export type Change<Type extends keyof ChangeFields = keyof ChangeFields> = {
  [Each in Type]: { type: Each } & ChangeFields[Each];
}[Type];

/** An `undoChange` of thousands of components on its way to the service, which unpacks it before anybody else sees it. */
export type PackedChange = Omit<Change<'undoChange'>, 'components'> & {
  /** The `components`: UTF-8, gzip, Base64. */
  packed: string;
};

/** A type that is not known here passes: another version may know it. */
export const change = z.custom<Change>((value) => {
  const { type } = Object(value);
  if (typeof type !== 'string') return false;
  return !Object.hasOwn(changeShapes, type) || changeShapes[type as keyof ChangeFields].safeParse(value).success;
});
