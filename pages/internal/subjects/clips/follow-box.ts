import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import { notice } from '#common/widgets/notice.ts';
import type { NoticeChannel } from '../notices/NoticeChannel.ts';
import { withItem } from '../workspaces/with-item.ts';
import { QZ_Snipjar } from './QZ_Snipjar.ts';

/** The key under which the dashboard leaves the id of the board to which the user takes the clips. */
const followKey = 'qzClipBoxFollow';

/** Looks into the box now and whenever its content has changed. A user without the extension never loads the tray. */
export async function followBox(channel: NoticeChannel, check: () => unknown): Promise<void> {
  channel.follow({ clips_changed: () => check() });
  channel.onJoin((isAgain) => isAgain && check());
  const found = await QZ_Snipjar.detect().catch(() => undefined);
  if (found?.installed) check();
}

/** The recording that an address wants to have as a video, as "…#clipbox&videomaker=4f2a"; empty for none. */
export const clipIn = (address: string): string => /#(?:.*&)?videomaker=([\w-]{1,100})(?=&|$)/.exec(address)?.[1] ?? '';

/** Opens the tray of a board, or one recording there as a video, whether its window is there or still to come. */
export const takeClipsTo = (projectId: string, clip = ''): void => writeStored(followKey, `${projectId} ${clip}`.trim());

/** Opens the board of this address for the clips. */
export async function followTo(address: string, open: (board: QZ_Project) => unknown): Promise<void> {
  const id = URL.parse(address)?.searchParams.get('project') ?? '';
  const follow = (board: QZ_Project) => {
    takeClipsTo(id, clipIn(address));
    return open(board);
  };
  await withItem(id, follow, () => notice('The board for your clips is gone.'));
}

/** Tells whether the user has come to this board for the clips, and for which recording. It does so only once. */
export function arrivedForBox(projectId: string | undefined): { readonly clip: string } | undefined {
  const [board, clip = ''] = String(readStored(followKey) ?? '').split(' ');
  if (!projectId || board !== projectId) return undefined;
  writeStored(followKey, null);
  return { clip };
}

/** The user takes clips to a board whose window is open already. */
export function onFollowed(listener: () => unknown, signal: AbortSignal): void {
  addEventListener('storage', ({ key }) => key === followKey && listener(), { signal });
}
