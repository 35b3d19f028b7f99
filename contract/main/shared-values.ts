import type { PackSummary, Release, UpdateState } from './updates.ts';

/** Values that the main process keeps for all windows; a page reads them synchronously: `shared.offline.prop`. */
export interface SharedValues {
  /** Every address ends with a slash; `url`, the application server's, is empty until a service is known. `isTeams` says that the user has given its address. */
  service: { url: string; hosts?: ServiceHosts; isTeams?: boolean };
  offline: { prop: boolean };
  /** The user's language and country as the system names them. Ask `userLocale()` of `contract/locale.ts`, which knows it from here. */
  locale: string;
  /** Which build this is; pages have its fields as globals. */
  flavour: { QZ_ISMAS: boolean; QZ_ISWAS: boolean; QZ_MODE: string };
  /** A project file that the system asked the application to open, until the dashboard has opened it. */
  wireFilePath: { path: string | null };
  /** A link that the system asked the application to open, until the window of a signed-in user has followed it. */
  launchLink: { address: string };
  /** True once an application window is open. */
  appopen: { prop: boolean };
  /** The application updater's state record. */
  qzautoupdate: Partial<UpdateState>;
  /** The summary of the code packs. */
  qzota: Partial<PackSummary>;
  release: Release;
  /**
   * The address at which agents of this machine reach an open board, with a slash at its end, or why they do not. Both are empty where they
   * may not.
   */
  agents: { url: string; problem: string };
  /** The port of the program on this machine that brings the user's own agent to boards. */
  bridgePort: number;
  /** The window that a power-up window belongs to. */
  remoteWindowId: { id: string | null };
}

/** What a service can keep on other hosts than its application server. */
export const serviceHosts = [
  'website',
  'domain',
  'api',
  'rooms',
  'powerups',
  'agents',
  'assets',
  'assetDelivery',
  'delivery',
  'media',
  'apps',
  'sitemap',
  'styleguide',
  'pairloom',
  'glossmark',
] as const;
export type ServiceHost = (typeof serviceHosts)[number];
export type ServiceHosts = Partial<Record<ServiceHost, string>>;

export const initialSharedValues: SharedValues = {
  service: { url: '' },
  offline: { prop: false },
  locale: '',
  flavour: { QZ_ISMAS: false, QZ_ISWAS: false, QZ_MODE: '' },
  wireFilePath: { path: null },
  launchLink: { address: '' },
  appopen: { prop: false },
  qzautoupdate: {},
  qzota: {},
  release: { version: '', platform: '', arch: '', feeds: [], downloadHost: '' },
  agents: { url: '', problem: '' },
  bridgePort: 3002,
  remoteWindowId: { id: null },
};

/** What pages write. All windows have the new value a moment later, the asking one by the time the promise resolves. */
export interface SharedValueOperations {
  setOffline(isOffline: boolean): Promise<void>;
  /** Clears `wireFilePath` once its file is open, so that a reload does not open it again; the next waiting file takes its place. */
  forgetLaunchFile(): Promise<void>;
  forgetLaunchLink(): Promise<void>;
  setRemoteWindow(windowId: string | null): Promise<void>;
}
