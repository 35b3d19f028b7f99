/** What the application's updater is doing; a code pack that waits for a restart is told in the same way. */
export interface UpdateState {
  status: 'unsupported' | 'idle' | 'checking' | 'available' | 'downloading' | 'downloaded' | 'error';
  /** What the feed offers, once it was read. */
  version: string | null;
  /** In whole percent. */
  progress: number;
  error: string | null;
  supported: boolean;
  currentVersion: string;
  /** The update is a code pack. */
  ota?: true;
  reason?: null;
}

/** The code and pictures that the application runs, with their versions. */
export interface PackSummary {
  enabled: boolean;
  /** Why packs are off; empty while they are on. */
  reason: string;
  source: 'ota' | 'shell';
  root: string;
  shellVersion: string;
  codeVersion: string;
  imagesVersion: string;
  restartReady: boolean;
}

export interface PackState extends Omit<PackSummary, 'root'> {
  checking: boolean;
  pending: { code: string | null; images: string | null };
  /** How much of the running download is done, in whole percent. */
  progress: number;
  error: string | null;
}

export type InstallAnswer = { started: true } | { started: false; error: string };

/** The error of an installation that the user has put off by keeping a window open. */
export const workIsOpen = 'a window with unsaved work stays open';

/** The version and the machine of this installation, and where it looks for updates. */
export interface Release {
  version: string;
  /** The system as Node names it. */
  platform: string;
  arch: string;
  /** Tried in order. */
  feeds: string[];
  /** The address where people download an installer; no slash at its end. */
  downloadHost: string;
}

export interface FeedEntry {
  version: string;
  /** macOS: the address for the system's update framework. Windows: the installer, when it ends with ".exe". */
  update?: string;
  installer?: string;
  /** The checksum of the Windows installer, in base64 or hexadecimal. */
  sha512?: string;
  /** Signs all other fields, as in a manifest. No installer is run without it. */
  signature?: string;
}

/** The newest versions for each kind of machine, by the keys that `feedKeys` names. */
export type UpdateFeed = Record<string, FeedEntry | undefined>;

/** A new architecture reaches the application before it reaches the feed: the platform's other entries stand in. */
export function feedKeys({ platform, arch }: Pick<Release, 'platform' | 'arch'>): string[] {
  return [...new Set([arch, ...(architectures[platform] ?? [])])].map((arch) => `${platform}-${arch}-prod`);
}

export function findFeedEntry(feed: UpdateFeed, machine: Pick<Release, 'platform' | 'arch'>): FeedEntry | undefined {
  return feedKeys(machine)
    .map((key) => feed[key])
    .find(Boolean);
}

/** A system without an installer of its own gets the download page. */
export function installerAddress({ platform, downloadHost }: Release): string {
  return downloadHost + (installers[platform] ?? '/');
}

const architectures: Record<string, string[]> = { darwin: ['arm64', 'x64'], win32: ['x64', 'ia32'] };
const installers: Record<string, string> = { darwin: '/mac/Quazel-Desktop.dmg', win32: '/windows/Quazel-Desktop.exe' };

export interface UpdateOperations {
  'qz-autoupdate-state'(): Promise<UpdateState>;
  /** Closes the other windows, each of which may ask about unsaved work, and ends the application for whatever is ready. */
  'qz-autoupdate-install'(): Promise<InstallAnswer>;
  'qz-ota-state'(): Promise<PackState>;
  /** Looks for a newer code pack now, and answers once it is installed or refused. */
  'qz-ota-check'(): Promise<PackState>;
  'qz-ota-relaunch'(): Promise<InstallAnswer>;
}
