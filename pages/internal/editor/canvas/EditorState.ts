import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { getCookie } from '#common/utils/cookies.ts';
import type { Point } from '#common/utils/geometry.ts';
import type { DBComponentRecord } from '#contract/records/SavedComponentRecord.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import type { PropertiesPanel } from '../components/base/PropertiesPanel.ts';
import type { QuickToolbar } from '../components/base/QuickToolbar.ts';
import type { Feature } from '../features/Feature.ts';
import type { Grid } from '../features/grid/grids.ts';
import type { Owner } from '../model/PropertyStore.ts';
import { longestSide } from '../model/page-size.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import type { Drafts } from '../store/Drafts.ts';
import type { ProjectStore } from '../store/ProjectStore.ts';
import type { DockAgent } from '../window/dock.ts';
import { Canvas } from './Canvas.ts';
import type { PickKind } from './modes/picking.ts';
import type { Aside } from './modes/suggesting.ts';
import type { QZ_Selector } from './selection/QZ_Selector.ts';
import type { BegunText } from './text-editing/beginning.ts';
import type { TextEditor } from './text-editing/TextEditor.ts';
import type { Glow } from './view/glows.ts';
import type { TouchPinch } from './view/touch-pinch.ts';

/** The state that the topics of the editor share. A value that only one topic reads stays in that topic's file. */
export class EditorState {
  readonly canvas = new Canvas();
  /** The bars and panels around the canvas; `redraw()` asks for a new frame of them. */
  view: { renderNow(): void } | null = null;

  /** The main object hands them over. */
  features: readonly Feature[] = [];

  // What another editor may state differently
  /** Keys that start the drawing of a kind on the page. */
  readonly drawingKeys: Readonly<Record<string, string>> = {
    t: 'QZ_Text',
    r: 'QZ_Rectangle2',
    c: 'QZ_Circle2',
    i: 'QZ_ImageComp',
    b: 'QZ_Button2',
    x: 'QZ_CheckBox2',
    o: 'QZ_RadioButton2',
  };
  /** What the user is told to draw. */
  readonly compShortcutNames: Readonly<Record<string, string>> = {
    QZ_ImageComp: 'Image',
    QZ_Text: 'Text',
    QZ_Rectangle2: 'Rectangle',
    QZ_Circle2: 'Circle',
    QZ_Button2: 'Button',
    QZ_CheckBox2: 'Check box',
    QZ_RadioButton2: 'Radio box',
    QZ_Note2: 'Note',
    QZ_Arrowa: 'Arrow Pointer',
    QZ_Section: 'Section',
  };
  /** What a component starts with that is placed by hand, where that differs from its kind. */
  readonly startingValues: Readonly<Record<string, object>> = {};
  /** How often a revision is asked for, and how often what has changed is saved, in milliseconds. */
  readonly revisionTime: number = 15_000;
  readonly autoSaveTime: number = 150_000;
  /** How often a page that is worked on gets a new picture, in milliseconds. */
  readonly pictureTime: number = 30_000;
  /** The least size of a page that grows with its content, in page units. */
  readonly smallestPage = { width: 900, height: 600 };
  readonly RESTRICT_SIZE_LIMIT = longestSide;
  /** Fitting makes nothing larger than this scale. */
  readonly largestFit: number = 1;
  /** Whether the bars show. On a phone a visitor has the prototype alone, until they ask for them. */
  isBarWanted = true;
  /** The root element of what is copied. */
  readonly copyRoot: 'latticocopy' | 'mindcovecopy' = 'latticocopy';
  /** Whether selecting opens the full panel, or only the quick toolbar. */
  opensFullPanel = true;
  readonly hasMiniMode: boolean = true;

  /** What would be lost by leaving, as `leaveWarning` says it. */
  readonly leaveWarnings = {
    meeting: 'You are in a meeting on this project. If you leave now, you will leave the meeting.',
    reply: 'Veka is still working on a reply. If you leave this project now, the reply will be lost.',
    generation: 'AI is still generating in this project. If you leave now, the result will be lost.',
  };
  /** When each AI job on a component began, by its eid. */
  readonly genPending = new Map<string, number>();
  readonly genGlows = new Map<string, Glow>();
  genGlowFrame: number | null = null;

  // The project and its pages
  projectObj: QZ_Project | null = null;
  store: ProjectStore | null = null;
  /** Missing in a window that does not edit, and while another window has the same project. */
  drafts: Drafts | null = null;
  page: QZ_Page | null = null;
  /** Sections of the project XML that other features read and write, by the name of their element in lower case. */
  readonly projectSections = new Map<string, string>();
  /** What the project draws behind or over its pages. */
  grid: Grid | null = null;
  /** What a new connector starts with. */
  lastConnectionProperties: Record<string, unknown> = {};
  sectionStyleClipboard: Readonly<Record<string, unknown>> | null = null;
  /** The masters of changed symbols that this window has fetched, by the id of the symbol. */
  readonly UPDATESYMBOLS_DATA = new Map<string, string>();
  /** What was placed from the store, by its id. */
  readonly cachedDBComponents = new Map<string, DBComponentRecord>();
  /** The open page, followed by the master pages that are drawn beneath it. */
  loadedPages: QZ_Page[] = [];
  /** False while a page loads. */
  pageloaded = false;
  /** What lies in view of a large page, drawn while that loads. */
  glimpse: QZ_Page | null = null;
  /** Whether the first page is painted. Until then the panels beside it load nothing. */
  hasShownPage = false;
  /** Whether the editor follows keys and the pointer. */
  hasStarted = false;

  /** Why the page or the project could not be fetched; the canvas says so and offers to try again. */
  loadingProblem: Error | undefined;

  /** The part of a saved component that a picture is to show. */
  screenshotObj: { readonly cid: string; readonly x: number; readonly y: number; readonly w: number; readonly h: number } | null = null;

  // Saving
  /** Ends when the save pass that was asked for last has ended. */
  saving = Promise.resolve(true);
  /** The size or the colour of all pages has changed since their pictures were asked for. */
  arePicturesOutdated = false;
  /** How many save passes have failed since the last one that did not. */
  failedSaves = 0;
  /** Why the last of them failed. */
  savingProblem: Error | undefined;
  autoSaveStarted = false;
  autoSaveCounter = 0;
  retryTimer = 0;
  /** The last save that nobody had asked for did not succeed. */
  hasCrossed = false;
  /** Saves what has changed soon. */
  saveTimer = 0;
  unsavedSince = 0;
  /** No earlier than this the next save begins by itself, in `performance.now()`. */
  nextSave = 0;
  /** The pages whose pictures are still to be asked for, the timer that does it, and when it does so at the latest, in `performance.now()`. */
  readonly outdatedPictures = new Set<string>();
  pictureTimer = 0;
  picturesDue = 0;
  draftTimer = 0;
  draftPause = 0;
  /** When the next draft begins, in `performance.now()`; 0 while one is written. */
  draftDue = 0;
  /** Something has changed since the last draft was begun. */
  isDraftOutdated = false;

  // The role of the window
  EDITOR = false;
  VIEWER = false;
  RENDER = false;
  /** The window draws the open page for a small picture. */
  get isThumbnail(): boolean {
    return false;
  }

  /** What the window shows the page for, where that is not editing or viewing it. One mode ends before the next begins. */
  mode: '' | 'play' | 'specs' | 'comment' | 'docs' | 'build' = '';
  /** What a press on the page does instead of selecting: it picks something, crops a picture, or moves one in its box. */
  pressing: '' | 'pick' | 'crop' | 'pan' = '';
  /** The component that fills the window. */
  focusComp: QZ_Component | null = null;
  focusEnd: AbortController | null = null;
  SELECTMODE_TYPE: PickKind | '' = '';
  pick: { readonly prompt: string; readonly end: AbortController; readonly tools?: (() => unknown) | undefined } | null = null;
  panningComponent: QZ_Component | null = null;
  cropping: AbortController | null = null;
  DOCMODE_SELECT = false;
  /** A saved component is edited on `editCompPage`: its type or symbol, where it is kept, and the page to go back to. */
  EDITCOMPMODE = false;
  EDITCOMPMODEID: string | null = null;
  EDITCOMPMODEOBJ: { readonly ctype: string; readonly packid: string; readonly masterclient: string } | null = null;
  EDITCOMPLASTPAGE: QZ_Page | null = null;
  editCompPage: QZ_Page | null = null;
  UPDATESYMBOLMODE = false;
  /** What is drawn beside the project, in either mode. */
  aside: (Aside & { readonly end: AbortController }) | null = null;
  CONNECTOR_MODE = false;
  /** The kind of the component that waits to be drawn with the pointer. */
  compMode: string | null = null;
  fidelityType: 'wire' | 'sketch' = 'wire';
  /** What the column at the far right shows. */
  dockAgent: DockAgent | null = null;
  /** In pixels, once the user has changed it. */
  dockWidth: number | undefined;
  /** Whether the side was open before the comment or documents mode. */
  LASTNAVBAR: 'show' | 'hide' = 'show';

  /** Somebody works inside this component: it has the pointer, the keys and the clipboard. */
  inside: (QZ_Component & { pressKey?(event: KeyboardEvent): void }) | null = null;

  // The selection
  componentSelect: QZ_Selector[] = [];
  /** What was selected before that. Some of it may be gone. */
  selectedBefore: readonly Owner[] = [];
  /** What was selected when a tool of the board put the selection away; a frame then takes what the tool adds. */
  frameBeforeTool: QZ_Component | null = null;
  /** The group whose members are edited one by one. */
  currentGroupEdit: string | null = null;

  editingComponent = false;
  textEditor: TextEditor | null = null;
  /** The text that a double click on the page has begun, while it is written. */
  begun: BegunText | null = null;
  /** What was placed last, as long as it is selected: letters write in it, and the next one goes beneath it. */
  justPlaced: QZ_Component | null = null;
  shortcutsFlag = true;
  /** Something lies over the whole canvas, which then hears no keys. */
  isCovered = false;

  // The view
  /** The zoom factor, 1 for 100 %. Screen pixels are page units times it. */
  SCALE = 1;
  /** The position of the pointer while it is over the canvas. */
  currentMousePosition: ScreenPoint | undefined;
  /** The free place of the page, or in a frame, that the canvas menu was opened at; in page units. */
  menuPlace: Point | null = null;
  touchPinch: TouchPinch | null = null;
  /** The page that was last fitted for a viewer; "all" for one whose zoom was given. */
  fitted: QZ_Page | 'all' | null = null;
  /** The scale that it got then. */
  fittedScale = 0;
  /** The page, the zoom and the scroll position from which the user began to play. */
  editedView: {
    readonly page: QZ_Page | null;
    readonly scale: number;
    readonly left: number;
    readonly top: number;
    /** The one that was open beside it. */
    readonly panel: string;
  } | null = null;
  /** Free space around the page, in screen pixels. */
  pageAreaPadding = 96;

  // Panels
  /** The open panel of the side rail, by the id of its button; empty when the side is folded. */
  currentNavBarEditorShown = '';
  /** The panel that opens when the side unfolds. */
  lastNavBar = 'qzNavElementBtn';
  /** Whether the open panel stands beside the canvas although the window is in mini mode; the full panel shows too. */
  isSidebarPinned = false;
  viewAdvancedSetting = false;
  /** The right side does not open yet: it would cover what the user may be about to click again. */
  isSideHeldBack = false;
  /** In pixels, by `CURRENTMODE`: how wide the right side is, as the user last left it, and below what it should not go. */
  readonly splitterPosition: Record<string, number> = { '': Number(getCookie('panelwidth')) || 264, comment: 400, docs: 500 };
  readonly splitterMinimumWidth: Readonly<Record<string, number>> = { '': 290, comment: 330, docs: 400 };
  /** What the properties side shows; nothing while it is null. */
  lastSetting: PropertiesPanel | null = null;
  /** What is selected inside a component has the place of that, while the panel stays open. */
  insidePanel: HTMLElement | null = null;
  /** The bar that floats beside the selection. */
  lastQuickSetting: QuickToolbar | null = null;
  /** Whether the sections of a panel are open, by the panel's name. */
  readonly rememberToggleSettings = new Map<string, 'show' | 'hide'>([
    ['LinkSettings', 'hide'],
    ['CSSSettings', 'hide'],
  ]);
  /** What the pointer is moving, resizing or turning, or pulls a connector from. */
  draggedComponents: readonly QZ_Component[] = [];
  /** Whether sections that are not remembered are open. */
  toggleSettingSectionState = true;
  /** Whether the quick toolbar floats beside the selection. While a text is written it always does. */
  showQuickSettings = true;
  /** The position to which the user has dragged the toolbar; without one it follows the selection. */
  settingManualPlace: Point | null = null;
  /** How far the full panel was scrolled, by the name of the kind; under "global" for several items. */
  readonly settingsScrollPos = new Map<string, number>();

  /** Someone who may edit plays the page, as a viewer would. */
  get PLAYMODE(): boolean {
    return this.mode === 'play';
  }

  get SPECMODE(): boolean {
    return this.mode === 'specs';
  }

  /** The mode that has the right side. */
  get CURRENTMODE(): '' | 'comment' | 'docs' | 'build' {
    const { mode } = this;
    return mode === 'play' || mode === 'specs' ? '' : mode;
  }

  get SELECTMODE(): boolean {
    return this.pressing === 'pick';
  }

  get CROPMODE(): boolean {
    return this.pressing === 'crop';
  }

  get PANNINGMODE(): boolean {
    return this.pressing === 'pan';
  }

  /** A co-editor holds the open page, which only one may edit at a time. */
  get pageEditorLocked(): boolean {
    return this.EDITOR && Boolean(this.page?.rtcEditor);
  }

  /** Every listener of the editor ends with the lifetime of its window. */
  constructor(readonly lifetime: AbortSignal = new AbortController().signal) {}
}
