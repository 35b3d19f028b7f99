import type { IconName } from '#common/icons.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { EditorCommand } from '../canvas/input/command.ts';
import type { KeyTables } from '../canvas/input/keyboard.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';

/** A feature with all that it adds to an editor. It is part of every start of the window, so it is small: the work is its controller's. */
export interface Feature<Editor = EditorController> {
  /** Other features get it from `editor.use(name)`. */
  readonly controller?: { readonly name: keyof QZ_Main; load(): Promise<unknown> };
  readonly panel?: SidePanel<Editor>;
  readonly mode?: FeatureMode<Editor>;
  /** Hides the panel, mode, parts, keys and menus while a suggestion is drawn or a saved component is edited, but for the `modeBar`. */
  readonly notInSuggestMode?: boolean;
  /** Hides the panel, mode, parts, keys and menus while the service is out of reach. */
  readonly notOffline?: boolean;
  /** Hides the panel, mode, parts, keys and menus while a file of this machine is open: only the service keeps what they are about. */
  readonly notInFiles?: boolean;
  /** The visitors of a public link have it too: it works without the application, an account and the room. */
  readonly isPublic?: boolean;
  /** Drawn whenever the window is; a part answers `nothing` while it has nothing to show. */
  readonly parts?: { readonly [Name in FeaturePlace]?: (editor: Editor) => unknown };
  /** What the user can do by a key and in a menu. */
  readonly commands?: readonly EditorCommand<Editor>[];
  /** Keys that no menu names. They come before those of the canvas. */
  readonly keys?: Partial<KeyTables<Editor>>;
  readonly menus?: { readonly [Name in Menu]?: (editor: Editor) => MenuItem[] };
  /** What arrives from the room, by its `cmd`; `userOf(connection)` is who has really sent it. */
  readonly receivers?: Readonly<Record<string, (message: never, connection: string) => unknown>>;
  /** The window has come into the room, at first and after every outage: from now on the service hears it. */
  readonly joined?: (editor: Editor) => unknown;
  /** The window is back after an outage, and has missed what the room only told meanwhile. */
  readonly reconnected?: (editor: Editor) => unknown;
  /** Hears the text of its sections of the project XML, by their names in lower case, when they are read or a co-editor changes them. */
  readonly sections?: Readonly<Record<string, (xml: string) => unknown>>;
  /** A click on the canvas by a viewer or in play mode, with what it has hit. */
  readonly viewerClick?: (component: QZ_Component | null, event: MouseEvent) => unknown;
  /** Another page shows, or the window has gone into or out of a mode, or the user has another role. */
  readonly viewChanged?: (editor: Editor) => unknown;
  readonly selectionChanged?: (editor: Editor) => unknown;
  /** `clearModes` has ended the comment or the documents mode. */
  readonly sideModeEnded?: (mode: 'comment' | 'docs') => unknown;
  /** Runs before the window is first drawn, also if its project then cannot be opened. The picture of the board before, or the mark, stays until it ends. */
  readonly prepare?: (editor: Editor) => unknown;
  /** Runs once the first page is open. */
  readonly start?: (editor: Editor) => unknown;
  /** Shows what the hash of the address names, once all features have started, and whenever a link leads to the open project. */
  readonly addressed?: (editor: Editor) => unknown;
}

/**
 * The places in which a window shows the parts of features. On a board, `reviewTools` stand in the place of the tools for those who cannot
 * edit. `leftSide` takes the place of the open panel of the rail. `pagePanel` has the sections that show at the right while nothing is
 * selected.
 */
export type FeaturePlace =
  | 'barLeft'
  | 'barMiddle'
  | 'barRight'
  | 'reviewTools'
  | 'railFoot'
  | 'overCanvas'
  | 'modeBar'
  | 'leftSide'
  | 'rightSide'
  | 'pagePanel'
  | 'foot'
  | 'zoomMenu';

/**
 * The menus of the canvas with and without a selection, that of the project's title, that beside the team chat's button, and that of those
 * who can have the dock. What is "found" is no component, and looked for among them.
 */
export type Menu = 'selection' | 'page' | 'project' | 'collaboration' | 'dock' | 'found';

/** A mode of the window, with its button in the switch of the top bar. One mode is on at a time. */
export interface FeatureMode<Editor = EditorController> {
  /** The id of the button. */
  readonly id: string;
  readonly title: string;
  readonly icon: IconName;
  readonly isOffered?: (editor: Editor) => boolean;
  /** Shows beside its title, unless it is 0. */
  readonly count?: (editor: Editor) => number;
  /** The key that a menu names for it: "Ctrl+P". */
  readonly shortcut?: string;
  /** What a menu says of it in a few words. */
  readonly hint?: string;
  readonly isOn: (editor: Editor) => boolean;
  readonly enter: (editor: Editor) => unknown;
  readonly leave: (editor: Editor) => unknown;
}

/** A panel of the side rail. */
export interface SidePanel<Editor = EditorController> {
  /** The id of its button: `openNavBarContent('qzNavElementBtn')` opens it. */
  readonly id: string;
  readonly title: string;
  readonly icon: IconName;
  /** The key that opens the panel together with Ctrl. The menu of the page then lists it, too. */
  readonly key?: string;
  /** Whether the rail has its button now; without this, always. */
  readonly isOffered?: (editor: Editor) => boolean;
  /** Small buttons beside the title. */
  readonly tools?: (editor: Editor) => unknown;
  /** Drawn whenever the window is; a long list answers an element that it keeps up to date itself. */
  readonly content: (editor: Editor) => unknown;
}
