/** The replay that a property change comes from; nothing for an edit by the user. */
export type ReplayAction = 'undo' | 'redo' | 'metaundo' | null;

interface Transform {
  x: number;
  y: number;
  width: number;
  height: number;
}

interface Property<Value = unknown> {
  eid: string;
  cid: string;
  propName: string;
  propValue: Value;
}

interface Cursor {
  firstName: string;
  profileImage: string;
  clientid: string;
  left: number;
  top: number;
}

/** The fields of every change that co-editors of a page send each other, by its type. */
export interface ChangeFields {
  propSingle: Property & { action: ReplayAction };
  propArray: Property<readonly unknown[]> & { arrayType: string };
  propObject: Property<object> & { action: ReplayAction };
  /** The fields of the group that have changed. */
  updateGroup: { groupId: string; size?: boolean; primary?: boolean; interactJson?: string } & Readonly<Record<string, unknown>>;
  updateVisibility: { nodeId: string; shide: boolean };
  lockGroup: { gid: string };
  unlockGroup: { gid: string };
  moveGroup: { gid: string; transform: Transform };
  resetSelectors: { gid: string };
  linkGroup: { gid: string; component: unknown };
  /** Components and groups that come to the page: `components` is the JSON text of a `CopiedItem[]`. */
  undoChange: { components: string; currentGroupEdit: string | null };
  removeComponents: { cids: readonly string[] };
  /** The new places of components among all of the page, the lowest first. */
  restackComponents: { places: readonly (readonly [cid: string, index: number])[] };
  removeConnectorPath: { cid: string };
  redrawConnector: { cid: string };
  /** `labelObj` is JSON text. */
  updateConnectorLabel: { cid: string; lcid: string; labelObj: string };
  resizeComponent: { cid: string; transform: Transform; resized: true };
  updateDraw: DrawStroke | { event: 'mouseup'; drawOpacity: number };
  updateProjectTitle: { title: string };
  presenterScroll: { scrollData: View };
  presenterZoom: { zoomData: View };
  showAllLayers: object;
  loadScripts: { scripts: string[] };
  showCursor: Cursor & { isPresenter: boolean; inFrame?: boolean };
  hideCursor: object;
  chatCursor: Cursor & { text: string; isPresenter: boolean };
  locateCursor: { to: string; reqid: string };
  locatedCursor: Cursor & { to: string; reqid: string; view: unknown };
}

export type CopiedItem = CopiedComponent | CopiedGroup;

/** One component, with its element of the page as text. */
export interface CopiedComponent {
  componentQueue: readonly { componentObj: null; componentXML: string; pasteInPlace: boolean; componentParent: null }[];
}

/** A group with all its fields. */
export type CopiedGroup = { GROUP: true; GROUPOBJ: true; GROUPID: string } & Readonly<Record<string, unknown>>;

interface DrawStroke {
  event: 'mousemove';
  x: number;
  y: number;
  origX: number;
  origY: number;
  last_mouseX: number;
  last_mouseY: number;
  STRAIGHT: boolean;
  lineWidth: number;
  strokeStyle: string;
  eraseMode: boolean;
  drawOpacity: number;
}

/** The centre of the presenter's view in page coordinates, and the zoom factor. */
interface View {
  contentCenterX: number;
  contentCenterY: number;
  scale: number;
}

export type Change<Type extends keyof ChangeFields = keyof ChangeFields> = {
  [Each in Type]: { type: Each } & ChangeFields[Each];
}[Type];
