import { render } from 'lit';
import type { IconName } from '#common/icons.ts';
import { type Box as Area, areOverlapping, type Point } from '#common/utils/geometry.ts';
import type { ListedKey } from '#common/widgets/command.ts';
import type { Told } from '#common/widgets/tell-selected.ts';
import type { Act } from '#contract/rooms/acts.ts';
import type { Gesture, ScreenPoint } from '#stage/run-gesture.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { uprightBox } from './box-around.ts';
import type { Handle } from './Handle.ts';
import type { LayerPart } from './LayerParts.ts';
import { overAll } from './levels.ts';
import { QZ_ComponentXML } from './QZ_ComponentXML.ts';
import type { QZ_Page } from './QZ_Page.ts';
import { isRoomInFrame, renderGuarded, renderSoon } from './render-queue.ts';
import { services } from './services.ts';
import { settleSoon } from './settling.ts';
import type { InSteps } from './sharing/in-steps.ts';
import type { PartlyRead, SeenByWriters } from './sharing/merge.ts';
import { withProperties } from './with-properties.ts';

type Box = { readonly x: number; readonly y: number };
export type EndPoints = { readonly startX: number; readonly startY: number; readonly endX: number; readonly endY: number };

/** The changes that playing makes to a component, on the screen alone. */
export interface Viewed {
  readonly isShown?: boolean | undefined;
  /** How far from its own place it stands. */
  readonly offset?: Point;
  /** The position of the item of a list that shows as selected. */
  readonly item?: number;
  /** The same for a list of which any number can be selected. */
  readonly items?: readonly number[];
  /** Whether a check box or radio button shows as ticked. */
  readonly isTicked?: boolean;
  /** The key of the cell or column of a table that shows as selected. */
  readonly target?: string;
}

/** A check box, a radio button or a link within a drawing. */
export interface Pressable {
  readonly role: 'checkbox' | 'radio' | 'link';
  readonly isTicked?: boolean;
  readonly words: string | null;
  /** Where it shows in the window, unless it is all of the component. */
  readonly box?: WindowBox;
  /** Its position among several. */
  readonly item?: number;
}

export type WindowBox = Readonly<Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>>;

/** Text that somebody was writing in a component whose place another one takes. */
export interface LeftWriting {
  /** What they lose where that is gone, too. */
  readonly words: string;
}

abstract class Stored {
  /** The persisted properties of the kind with their first values. */
  declare readonly defaults: object;
  readonly e2xml = new QZ_ComponentXML(this as unknown as QZ_Component);
}

let changes = 0;

/** Another number than before once any component has another value than that of its place. */
export const valuesAt = (): number => changes;

const shared = {
  ANNOTATION: false,
  HIDE: false,
  interactJson: '',
  /** A kind that is placed by two points starts with `ecoordinates: { startX, startY, endX, endY }`. */
  ecoordinates: { x: 0, y: 0 } as Box | EndPoints,
  esize: { width: 100, height: 100 },
  eangle: 0,
  /** Locked against moving and resizing. */
  transformLock: false,
  /** The group that it lies in. */
  GROUPID: '',
  /** The symbol whose instance this belongs to, and in `symbolcid` the component of its master that this one follows. */
  symbol: '',
  symbolcid: '',
};

export type Resizes = 'both' | 'width' | 'height' | 'none';

/** The base class of all kinds: `class QZ_Star extends withProperties(QZ_Component, fill(), { spikes: 5 })`. */
export abstract class QZ_Component extends withProperties(Stored, shared) {
  // What kinds say of themselves, as in `override readonly AUTO_SIZE = true`.
  declare readonly CANNOT_ROTATE?: boolean;
  /** The size follows from the content. */
  declare readonly AUTO_SIZE?: boolean;
  /** It may become as long as what is written in it. */
  declare readonly growsWithContent?: boolean;
  /** The border is all that shows of the component, so it cannot be taken away. */
  declare readonly alwaysHasBorder?: boolean;
  /** The box becomes higher when what one writes needs more room, and one can write as soon as it is placed. */
  declare readonly growsWithText?: boolean;
  /** A radio button: a player chooses only one of those that belong together. */
  declare readonly isOneOfSeveral?: boolean;
  /** The service has designs for it. */
  declare readonly hasThemes?: boolean;
  /** The items stand in a row, and commas part them in `text`. */
  declare readonly HVALUES?: boolean;
  /** What users call the kind, where its name does not say it. */
  declare readonly kindTitle?: string;
  declare readonly kindIcon?: IconName;
  /** Properties for which the shared parts of panel and toolbar show no control. */
  declare hiddenControls?: readonly string[];
  /** Properties for which they show a control only beside other kinds: the panel of this kind alone has its own. */
  declare readonly ownControls?: readonly string[];
  /** The name under which `text` is stored, if it has no markup. */
  declare readonly plainText?: string;
  /** Only what it draws with `pointer-events` takes the pointer, not its box. */
  declare readonly POINTSELECT?: boolean;
  /** Properties that hold a JSON text in which the changes of several people are merged; undo takes back one's own alone. */
  declare readonly mergedTexts?: readonly string[];
  /** Keys within these whose lists of texts, such as the names of voters, are merged too; and one that is `movable`. */
  declare readonly mergedSets?: readonly string[];
  /** What stands for such a text while it is empty. Some kinds begin in several ways: `after` is what it has become. */
  firstText?(name: string, after: string): string | undefined;
  /** What such a text holds, with an id for every item: some texts of other versions lack them. */
  withIds?(value: unknown): unknown;
  /** How small changes come into such a text without reading all of it. */
  declare readonly partlyRead?: PartlyRead;
  /** How they come into one whose parts others have given another form. */
  declare readonly seenByWriters?: SeenByWriters;
  /** What is stored of that, where it is another form. `before` is what it was until somebody's change came to it. */
  withoutIds?(value: unknown, before: unknown): unknown;
  /** The component is a path through way points that joins two others. */
  declare readonly LINE_PATH?: boolean;
  declare readonly CONNECTOR?: boolean;
  /** Moved onto others of its sort, it lies on top of them, as paper does. */
  declare readonly isSheet?: boolean;
  /** The component marks what lies on the page, so no frame cuts it. */
  declare readonly isMark?: boolean;
  /** The point of the page that the mark is stuck to: it goes with what lies there. */
  tip?(): Point;
  /** Other things are laid on it: they go along, and it stays beneath them while the user is inside. */
  declare readonly isUnderlay?: boolean;
  /** The component is an area to click in a prototype, and shows nothing else. */
  declare readonly SHOW_SELECTOR_ONPREVIEW?: boolean;

  /** The component holds what lies on it: a kind that extends `Frame`. */
  declare readonly SECTION?: boolean;
  /** The content takes the pointer once the user has entered it. */
  declare readonly USERINTERACT?: boolean;

  /** The component is drawn however far it is from the view. */
  declare readonly isAlwaysDrawn?: boolean;

  /** What the layers panel calls it, where its text does not tell. */
  getLayerLabel?(): string;
  /** The title that it shows, where it has one. */
  getDisplayTitle?(): string;
  /** What the AI reads of it on a page, where neither its text nor its `generatedContent` says that in words. */
  getSaidContent?(): unknown;
  /** What else is true of it for users who cannot see it, such as how the votes stand, or the name of its format. */
  getState?(): string;
  /** The name by which agents know the kind, where users call it otherwise. */
  declare readonly AILABEL?: string;
  /** The user is about to place it: it takes what depends on the user. */
  prepare?(): void;
  /** Whether a property says nothing now, and is not stored: it is read as its first value. */
  leavesOut?(name: string): boolean;
  /**
   * An edit has assigned these properties: it changes what follows from them, in the same step. `before` has their values until then, unless
   * somebody else has made the edit.
   */
  followEdit?(changed: ReadonlySet<string>, before?: Readonly<Record<string, unknown>>): void;
  /** Somebody else has written this property: of one that this window has changed at the same time its value stays, a text holds both. */
  followOthers?(name: string): void;
  /**
   * For a kind whose text may hold the same words elsewhere, as a number in its ids: notes where these stand, and answers later which of
   * them `now` has no more there.
   */
  watchWords?(words: readonly string[]): (now: QZ_Component) => readonly string[];
  /** This patch of an undo or redo has come to its merged text, in which others may have left no place for what it brings back. */
  followUndo?(patch: string): void;
  /** Others have written in it, and an undo or redo has given it the size that it had before: what follows from that. */
  followReplay?(): void;
  /** What an act, such as a vote, makes of one of its merged texts; nothing when it is none for this text. */
  textAfter?(name: string, text: string, act: Act): string | undefined;
  /** Offers files of what it holds, in place of a picture of it. */
  openExportDialog?(): unknown;
  /** The part of the content that this window shows, such as the month of a calendar: pictures of the page show the same. */
  getPlace?(): unknown;
  goToPlace?(place: unknown): void;
  /**
   * Lays a part of what a component that `isCut` has out on `paper`, for pages of the answered size; nothing for a part after the last. Only
   * copies for an export are asked: they stay so.
   */
  layOnPaper?(paper: HTMLElement, part: number): { readonly width: number; readonly height: number } | undefined;
  /** Its page is about to be printed, for which it shows all that it has at the size which that needs, or has been. */
  followPrint?(isPrinted: boolean): void;
  /** How high the strip at its top is that carries its title. */
  getFrameLabelOffset?(): number;
  /** The component can fill the window of a board, and lays itself out for that here. */
  startFocusMode?(): void;
  stopFocusMode?(): void;
  /** Called for a copy: what has ids within the component takes new ones. */
  renewOwnIds?(): void;
  /** The properties that it does not take from the master of its symbol. */
  ownInInstance?(): readonly string[];
  /** Handles of its own. Of a line they take the place of those at its ends. */
  handles?(): readonly Handle[];
  /** Whether a picture with empty parts shows something within `reach` of a point of the page. Pointer and connectors meet only that. */
  hasInkAt?(point: Point, reach: number): boolean;
  /** The outline of a shape that leaves parts of its box empty, in the pixels of that box. Connectors end at it. */
  outlinePath?(): Path2D;
  /**
   * The colour that the component draws on whatever lies beneath it, if its properties do not tell; none if it has a background of its own.
   */
  inkColor?(): string | undefined;
  /** The box that others line up with, where that is not all of it: a frame without its title. */
  getGuidelineObject?(): Area;
  /** Stored values that follow from other components, as they are now. They are saved, but never edited or sent. */
  derived?(): object;

  /** Whether it has grown with its content as far as it can, and has more than it shows, or than can be read on one page of a PDF. */
  get isCut(): boolean {
    return false;
  }

  /** Whether the AI can change what it holds, and make something else of it: a kind says so by `generating`. */
  get MODIFYAI(): boolean {
    const { generating } = this as { generating?: { readonly onlyCreates?: boolean } };
    return generating !== undefined && !generating.onlyCreates;
  }

  get CONVERTAI(): boolean {
    return this.MODIFYAI;
  }

  /** The component is a text and nothing else: one that the AI writes may take its place. */
  get RICHTEXT(): boolean {
    return false;
  }

  /**
   * How the component grows around its middle on a board until it holds its words: as a whole, only in height, or as a picture, whose
   * outline may lie far within.
   */
  get growsAroundText(): 'whole' | 'height' | 'picture' | undefined {
    return undefined;
  }

  /** The box grows to both sides with its text. */
  get keepsMiddle(): boolean {
    return false;
  }

  /** The components, by their `cid`, or the groups at the two ends of a connector. */
  get joinedIds(): readonly string[] | undefined {
    return undefined;
  }

  /** The item within it that is selected, and whose actions the panel lists. */
  get selectedTarget(): { readonly item: string; readonly name: string } | undefined {
    return undefined;
  }

  /** The name of the kind, as saved pages hold it. */
  readonly NAME: string = this.constructor.name;
  /** The id on the canvas, and the one that lasts. */
  eid = '';
  cid = '';
  /** The id that links and interactions lead to. */
  lid = '';
  /** Edits of a generated component cannot be undone, and co-editors never hear of them. */
  GENONLY = false;
  onPage: QZ_Page | null = null;
  viewed: Viewed | null = null;
  /** Where its element lies in a layer that has parts. */
  layerPart: LayerPart | null = null;
  private staying: AbortSignal | undefined;
  private canvasElement: HTMLElement | null = null;
  /** How often co-editors have written in it. */
  writtenByOthers = 0;
  /** Whether it is being dragged. */
  isHeld = false;
  private hasLeft = false;
  /** Whether its place in the layer waits for one of the next frames. */
  private isLate = false;
  /** The position of the element in the layout of the page, while it shows elsewhere. */
  private restsAt: Box | null = null;
  /** How far the element around its own has moved it meanwhile. */
  carriedBy: (() => Point) | null = null;
  /** Whether the element shows what the component is. Far from the view it does not. */
  isDrawn = true;
  /** Whether only its place shows, as others are drawn before it. */
  isAwaited = false;
  /** How high it lies in the stack; 0 until it has its place there. */
  level = 0;
  /** How far the element shows above its level, as while it is dragged. */
  private lift = 0;
  /** What its frame leaves of it. */
  private clipPath = '';
  /** The `outerBox`, until something of it changes. */
  private knownBox: Readonly<Area> | null = null;
  /** The size that the content was last drawn for; empty when it is out of date. */
  protected drawnSize = '';

  /** What stands inside the component's element. */
  protected abstract draw(): unknown;

  /** Opens an editor of the kind's own, at this place of the window, where a double click would edit the text. With `false` it is the text after all. */
  openEditor?(editor: EditorController, at?: ScreenPoint): unknown;
  /** Something else is selected: whoever works inside the component leaves it. */
  closeEditor?(): void;
  /** The page is about to be fetched anew: what the user is writing in there, for the component that will take the place of this one. */
  handOver?(): LeftWriting | undefined;
  /** Opens its editor where that of the other component was; the keys wait until it is there. */
  continueWriting?(handedOver: LeftWriting): unknown;
  /** Somebody types while it is selected as a whole: opens the text that this goes on with, in time for the letter. With `false` it is a tool after all. */
  beginWriting?(event: KeyboardEvent): unknown;
  /** What of it its keys have selected, such as a cell, as one says it to somebody who cannot see it. */
  toldPart?(): Told | undefined;
  /** A cell of it is selected, in which letters write. */
  hasSelectedCell?(): boolean;

  // A kind that one goes into
  /** Remembers where a click was that has selected it as a whole: what a key begins, begins there. */
  notePress?(at: ScreenPoint): void;
  /** That place, in the window as it is now. */
  get pressedAt(): ScreenPoint | undefined {
    return undefined;
  }

  /** A text is pasted right after it was placed. False where it has no use for that. */
  takePaste?(text: string): boolean;
  /** The letter goes on with what lies there. False where that is nothing one writes in. */
  writeAtPress?(event: KeyboardEvent): boolean;
  /** Drags what lies there out of its place, such as a card, and leaves the component where it is. */
  dragInside?(at: ScreenPoint): Gesture | undefined;

  /** Tab or Enter in its title goes on to the next text in it; false where there is none. */
  writeOn?(): boolean;

  /** What keys do inside it, for the list of them. */
  listKeys?(): readonly ListedKey[];

  /** Gives the keys to what lies in it, for those who play the page or only look. */
  goInside?(): Promise<void>;

  /** What it shows after such a click by a player or viewer; nothing where that chooses nothing. */
  playClick?(event: MouseEvent): Viewed | undefined;

  /** What one can press in it meanwhile, besides its own links. */
  pressables?(): readonly Pressable[];

  /** Handles a click at this place of the window that has selected the component on a board. */
  takeClick?(place: { readonly clientX: number; readonly clientY: number }): void;

  /** The user has found the kind by these words, and has just placed it: it begins as they say. */
  beginAs?(words: string): void;

  /**
   * Changes what depends on the text, in the step that writes it: its size and the icons of its items. `before` has them as they were. What
   * has to be measured for that comes in steps, so that the page is laid out once for many.
   */
  followText?(
    before: Readonly<{ text: string; esize: { width: number; height: number }; iconArray?: object; ecoordinates?: Box | EndPoints }>,
  ): InSteps<void> | undefined;

  /** The name that the user has given it. */
  get compname(): string {
    return this.e2xml.optionalText('compname');
  }

  set compname(name: string) {
    this.e2xml.writeOptionalText('compname', name);
  }

  /** A link of the older form. */
  get link(): string {
    return this.e2xml.optionalText('link');
  }

  set link(link: string) {
    this.e2xml.writeOptionalText('link', link);
  }

  /** The property that has changed since its words had room: they get that a little later. Empty when they have it. */
  get lacksRoom(): string {
    return this.e2xml.optionalText('lacksRoom');
  }

  set lacksRoom(changed: string) {
    this.e2xml.writeOptionalText('lacksRoom', changed);
  }

  /** Which of its sides the user can change. */
  get resizes(): Resizes {
    return 'both';
  }

  /** Neither it nor a group around it is hidden, unless the prototype says otherwise. */
  get isShown(): boolean {
    return this.viewed?.isShown ?? !(this.HIDE || (this.GROUPID && this.onPage?.groupManager.isHidden(this.GROUPID)));
  }

  /** Whether two points place the component, as they do lines and arrows. */
  get TRANSFORM(): boolean {
    return 'startX' in this.ecoordinates;
  }

  get x(): number {
    const place = this.ecoordinates;
    return 'x' in place ? place.x : this.spanOf(place).x;
  }

  set x(x: number) {
    this.moveBy(x - this.x, 0);
  }

  get y(): number {
    const place = this.ecoordinates;
    return 'y' in place ? place.y : this.spanOf(place).y;
  }

  set y(y: number) {
    this.moveBy(0, y - this.y);
  }

  moveBy(dx: number, dy: number): void {
    const place = this.ecoordinates;
    if ('x' in place) this.ecoordinates = { x: place.x + dx, y: place.y + dy };
    else this.movePoints(({ x, y }) => ({ x: x + dx, y: y + dy }));
  }

  /** Gives every point of a line another place. */
  movePoints(move: (point: Point) => Point): void {
    const place = this.ecoordinates;
    if (!('startX' in place)) return;
    const [start, end] = [move({ x: place.startX, y: place.startY }), move({ x: place.endX, y: place.endY })];
    this.ecoordinates = { startX: start.x, startY: start.y, endX: end.x, endY: end.y };
  }

  /** The box around a line. */
  protected spanOf({ startX, startY, endX, endY }: EndPoints): Readonly<Area> {
    return { x: Math.min(startX, endX), y: Math.min(startY, endY), width: Math.abs(endX - startX), height: Math.abs(endY - startY) };
  }

  /** Gives it the size that somebody has drawn or typed; what it shows may follow. */
  resizeTo(size: Readonly<{ width: number; height: number }>): void {
    this.esize = size;
  }

  /** A component between two points is as large as the box that they span. */
  get width(): number {
    const place = this.ecoordinates;
    return 'startX' in place ? this.spanOf(place).width : this.esize.width;
  }

  set width(width: number) {
    this.resizeTo({ ...this.esize, width });
  }

  get height(): number {
    const place = this.ecoordinates;
    return 'startY' in place ? this.spanOf(place).height : this.esize.height;
  }

  set height(height: number) {
    this.resizeTo({ ...this.esize, height });
  }

  get angle(): number {
    return this.eangle;
  }

  set angle(angle: number) {
    this.eangle = angle;
  }

  /** The upright box around it. It is kept, since much is asked of all components of a page, in each frame. */
  get outerBox(): Readonly<Area> {
    this.knownBox ??= uprightBox(this);
    return this.knownBox;
  }

  /** The element on the canvas, made when it is first asked for. */
  get element(): HTMLElement {
    this.arrive();
    if (this.canvasElement) return this.canvasElement;
    const element = Object.assign(document.createElement('div'), { id: this.eid, className: 'qzWFCompCls' });
    element.dataset.about = this.cid;
    element.style.position = 'absolute';
    if (this.POINTSELECT) element.style.pointerEvents = 'none';
    if (this.level) element.style.zIndex = String(this.level + this.lift);
    if (this.clipPath) element.style.clipPath = this.clipPath;
    this.canvasElement = element;
    if (this.isDrawn) renderGuarded(this);
    else element.style.display = 'none';
    this.layerAround?.append(element);
    return element;
  }

  /** Whether it is to be drawn: it lies near the view, or something else needs its element. */
  get isNear(): boolean {
    const drawnArea = this.onPage?.drawnArea;
    if (!drawnArea || this.isAlwaysDrawn || this.viewed?.offset || areOverlapping(this.outerBox, drawnArea)) return true;
    // A field in which the user writes would lose the focus.
    return this.isDrawn && this.canvasElement?.contains(document.activeElement) === true;
  }

  /** Whether it has been drawn before: to ask for the `element` of another one draws that. */
  get hasElement(): boolean {
    return this.canvasElement !== null;
  }

  /** How many elements its own has in it; none while it is not drawn. */
  get elementCount(): number {
    return this.isDrawn ? (this.canvasElement?.getElementsByTagName('*').length ?? 0) : 0;
  }

  /** Comes into the layer of its page. Far from the view it needs no element yet. */
  enter(layer: HTMLElement): void {
    this.hasLeft = false;
    if (this.canvasElement) (this.layerAround ?? layer).append(this.canvasElement);
    this.renderIfNear();
  }

  /**
   * The same with one of the next frames, unless somebody needs the element before: for one of thousands that come at once. A kind that
   * begins something of its own as it comes in does so at once.
   */
  enterSoon(layer: HTMLElement): void {
    if (this.enter !== QZ_Component.prototype.enter) {
      this.enter(layer);
      return;
    }
    this.hasLeft = false;
    this.isLate = true;
    renderSoon(this);
  }

  private arrive(): void {
    if (!this.isLate) return;
    this.isLate = false;
    if (this.canvasElement) this.layerAround?.append(this.canvasElement);
  }

  leaveLayer(): void {
    this.hasLeft = true;
    this.isLate = false;
    this.canvasElement?.remove();
  }

  stackAt(level: number): void {
    if (level === this.level) return;
    this.level = level;
    if (this.canvasElement) this.canvasElement.style.zIndex = String(level + this.lift);
  }

  /** Shows it over all others, or where it lies again. Nothing is stored. */
  liftOver(isLifted: boolean): void {
    this.lift = isLifted ? overAll : 0;
    if (this.canvasElement) this.canvasElement.style.zIndex = String(this.level + this.lift);
    this.lieInLayer();
  }

  /** Shows it over all else, while somebody works in it. */
  showInFront(isInFront: boolean): void {
    this.element.toggleAttribute('data-in-front', isInFront);
    this.lieInLayer();
  }

  /** What its element lies in. Over all parts of the layer it is in none. */
  private get layerAround(): HTMLElement | null | undefined {
    const { layer, hasJoinedParts } = this.onPage ?? {};
    const isOverAll = (this.lift > 0 && !hasJoinedParts) || this.canvasElement?.hasAttribute('data-in-front');
    return layer && this.layerPart && !isOverAll ? this.layerPart.element : layer;
  }

  moveToPart(part: LayerPart | null): void {
    if (this.layerPart) this.layerPart.count--;
    if (part) part.count++;
    this.layerPart = part;
    this.lieInLayer();
  }

  /** Its element stays where it lies until then, as somebody writes in it: the browser takes the caret out of whatever moves. */
  stayUntil(end: AbortSignal): void {
    this.staying = end;
    end.addEventListener('abort', () => this.lieInLayer());
  }

  /** Moves its element to where that belongs now. `moveBefore` keeps what runs in it running. */
  lieInLayer(): void {
    const { canvasElement, layerAround: around } = this;
    if (this.staying?.aborted === false) return;
    if (!this.layerPart || this.carriedBy || !canvasElement?.parentElement || !around || canvasElement.parentElement === around) return;
    if (canvasElement.isConnected && around.isConnected) around.moveBefore(canvasElement, null);
    else around.append(canvasElement);
  }

  clipTo(clipPath: string): void {
    if (clipPath === this.clipPath) return;
    this.clipPath = clipPath;
    if (this.canvasElement) this.canvasElement.style.clipPath = clipPath;
  }

  /** In sight, but others are drawn first: until its turn comes, an empty sheet shows. For kinds of which each takes the browser long. */
  showPlace?(): void;
  hidePlace?(): void;

  /** Whether it was taken off its page. Without one, no view would limit what is drawn of a long table: that waits until it returns. */
  protected get isGone(): boolean {
    return this.hasLeft && !this.onPage;
  }

  /** Far from the view the browser has nothing to do for it, and next to nothing while it only follows the pointer. */
  get takesPainting(): boolean {
    const isOnlyMoved = this.isHeld && this.drawnSize !== '' && this.canvasElement?.style.translate;
    return !isOnlyMoved && this.isNear;
  }

  /** Redraws at once near the view. Far from it, the element is taken out of layout and painting. */
  renderIfNear(): void {
    if (this.isGone) return;
    if (this.isNear) renderGuarded(this);
    else if (this.isDrawn) {
      this.isDrawn = false;
      if (this.canvasElement) this.canvasElement.style.display = 'none';
    }
  }

  /** Redraws the element in the next frame, however often it is asked. When only the place changed, the content stays. */
  render(changed = ''): void {
    this.knownBox = null;
    if (changed !== 'ecoordinates') changes++;
    if (!this.CONNECTOR) this.onPage?.connections.updateConnection(this);
    const hasOtherExtent = !this.isHeld && !this.CONNECTOR && (changed === 'ecoordinates' || changed === 'esize');
    if (hasOtherExtent && this.onPage) services().editorController?.resizePageSoon?.();
    if (!this.canvasElement && !this.onPage?.layer) return;
    if (this.TRANSFORM || (changed !== 'ecoordinates' && changed !== 'eangle')) this.drawnSize = '';
    renderSoon(this);
    this.onPage?.frames?.clip.mark(this);
  }

  /** Lets the component move without the page being laid out and painted anew. */
  hold(): void {
    this.isHeld = true;
    this.restsAt ??= { x: this.x, y: this.y };
  }

  /** Ends that. The page is laid out and painted a little later: on a full one the handles and the panel would else have to wait for it. */
  release(): void {
    this.isHeld = false;
    this.onPage?.connections.updateConnection(this);
    if (this.canvasElement?.style.translate) settleSoon(this);
    else this.restsAt = null;
    if (this.drawnSize || isRoomInFrame()) this.renderIfNear();
    else renderSoon(this);
  }

  /** Moves the element in the layout to where it shows. */
  settle(): void {
    if (this.isHeld) return;
    this.restsAt = null;
    if (this.canvasElement) this.canvasElement.style.translate = '';
    this.renderIfNear();
  }

  /** Redraws at once, for code that goes on to measure the element. */
  renderNow(): void {
    this.arrive();
    const element = this.canvasElement;
    if (element && !this.isDrawn) element.style.display = '';
    // `isDrawn` is set first, because the getter `element` draws a new element only when it is true.
    this.isDrawn = true;
    if (!element && this.onPage?.layer) void this.element;
    if (!element) return;
    const { x, y, width, height, angle } = this;
    const size = `${width} ${height}`;
    const { style } = element;
    const offset = this.viewed?.offset;
    const rest = this.restsAt ?? (offset ? { x: x + offset.x, y: y + offset.y } : { x, y });
    // Thousands of transforms would make the browser slow at every frame, however little moves.
    Object.assign(style, { left: `${rest.x}px`, top: `${rest.y}px`, rotate: angle ? `${angle}deg` : '' });
    if (this.restsAt) {
      const carried = this.carriedBy?.();
      const [dx, dy] = [x - rest.x - (carried?.x ?? 0), y - rest.y - (carried?.y ?? 0)];
      style.translate = carried && Math.hypot(dx, dy) < 0.01 ? '' : `${dx}px ${dy}px`;
    }
    if (size !== this.drawnSize) {
      element.hidden = !this.isShown;
      style.width = `${width}px`;
      style.height = `${height}px`;
      render(this.draw(), element);
      this.drawnSize = size;
    }
  }
}
