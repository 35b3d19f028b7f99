import type { Role } from '../records/ProjectRecord.ts';

/** What the frame around a page lets it do, wherever it goes: never lead the window elsewhere. */
export const powerupSandbox =
  'allow-scripts allow-same-origin allow-popups allow-popups-to-escape-sandbox allow-forms allow-modals allow-downloads';

/** What a page hands over as one argument. A question mark says that it may be missing. */
export type HostArgument = 'text' | 'texts' | 'record' | 'file' | 'anything' | 'text?' | 'record?' | 'file?' | 'anything?';

export interface HostOperation {
  readonly takes: readonly HostArgument[];
  /** What the user must at least be in the open project; "visitor" also admits who came by its public link. */
  readonly who: Role | 'visitor';
  /** Nothing is answered. */
  readonly isSilent?: true;
}

const operation = (who: HostOperation['who'], ...takes: HostArgument[]): HostOperation => ({ who, takes });
const silent = (who: HostOperation['who'], ...takes: HostArgument[]): HostOperation => ({ who, takes, isSilent: true });

/**
 * All that the page of a power-up may ask of the window around it, by name, with its arguments in order. The callback that a page gives
 * along is none of them. What an operation reaches is that of the page that asked: its installation, its folder, the open project.
 */
export const hostOperations = {
  getData: operation('visitor', 'text'),
  /** The last argument says for whom: "user", "team" or "project". */
  putData: operation('Reviewer', 'text', 'anything', 'text?'),
  deleteData: operation('Reviewer', 'text'),
  putPublicData: operation('Editor', 'text', 'anything', 'text?', 'record?'),

  /** A file, and its name. */
  addFile: operation('Editor', 'file', 'text?'),
  copyFile: operation('Editor', 'text', 'text', 'record?'),
  getAssetPath: operation('visitor'),
  getServerS3URL: operation('visitor', 'record?'),
  exportFontsToZip: operation('Editor', 'text', 'text'),

  getUserInfo: operation('visitor'),
  getProjectInfo: operation('visitor'),
  getProjectUsers: operation('Reviewer'),
  checkIsAtelion: operation('visitor'),
  /** Whether the application is at least of this version. */
  checkVersionRequirement: operation('visitor', 'text'),

  /** Sends a message to "sidebar", "modal" or "resizemodal". */
  sendMessage: silent('visitor', 'text', 'anything'),
  /** Shows another page of the same power-up: { page, title, isResizable }. */
  openModal: operation('visitor', 'record?'),
  closeModal: operation('visitor'),
  /** The user has pressed this key in the page: its dialog closes, its preview or its question ends. */
  escape: silent('visitor'),
  getPublicURL: operation('Reviewer', 'text'),
  getPublicDetails: operation('visitor'),

  /** "all" and "powerup-i18n" give those of the open page, "powerup-selectedcomponent" the one that the user then points at, others the selected. */
  getSelectedComponentsCallbackHandler: operation('visitor', 'text?'),
  /** The pages that the user can open, as { id, name, isOpen }. */
  listPages: operation('visitor'),
  loadPageComponents: operation('visitor', 'text?'),
  isTraceImageSet: operation('visitor', 'record?'),
  removeTraceImage: operation('Reviewer', 'record?'),
  /** Shows the open page as viewers see it, with other texts: { texts: { lid: text }, title }. */
  previewPage: operation('visitor', 'record?'),
  cleanupPowerupData: silent('visitor'),

  createRevision: operation('Editor', 'text'),
  previewRevision: silent('Reviewer', 'text'),
  exportPDF: operation('Reviewer', 'texts'),
  /** A message, a file with its name, and { pageId }. */
  addComment: operation('Reviewer', 'text', 'file?', 'text?', 'record?'),
  sendEmail: operation('Editor', 'text', 'text', 'text'),
  addBlock2Wireframe: operation('Editor', 'record?'),
  addBlockComponent: operation('Editor', 'record?'),
  openloomsdk: operation('Reviewer', 'record?'),

  sendPowerupNotification: operation('Editor', 'record'),
  pinPowerup: operation('Editor', 'record?'),
  unpinPowerup: operation('Editor', 'record?'),
  sendPinPowerupToSpace: operation('Editor', 'record'),
  updatePowerupPublicLinkInSpace: operation('Editor', 'record'),
  getPowerupPinData: operation('Reviewer', 'record?'),
  getPinnedPowerupData: operation('Reviewer', 'record?'),
} as const satisfies Record<string, HostOperation>;

export type HostOperationName = keyof typeof hostOperations;

/** What a page posts to the window around it. */
export interface HostCall {
  readonly powerupCall: { readonly id: number; readonly name: string; readonly values: readonly unknown[] };
}

/** What it hears of its call. */
export interface HostAnswer {
  readonly powerupAnswer: { readonly id: number; readonly value: unknown };
}

/** What it hears unasked. */
export type HostMessage =
  | { readonly method: 'receiveMessage'; readonly value: unknown }
  | { readonly method: 'refresh'; readonly data: unknown }
  | { readonly method: 'reinitialise' };

export interface HostResult {
  readonly status: 'success' | 'fail' | 'error';
  readonly message: unknown;
}
