/*
 * Lets pages change values that the bridge shares: the offline state, the launch link and the
 * remote window. A launch file is not cleared here but followed by the next one.
 */
import type { SharedValueOperations } from '#contract/main/shared-values.ts';
import { offerNextLaunchFile } from '../launch-files.ts';
import type { Implementation } from './asker.ts';

export const sharedValueOperations: Implementation<SharedValueOperations> = {
  setOffline: ({ shell }, isOffline) => shell.bridge.share('offline', { prop: isOffline }),
  forgetLaunchFile: ({ shell }) => offerNextLaunchFile(shell),
  forgetLaunchLink: ({ shell }) => shell.bridge.share('launchLink', { address: '' }),
  setRemoteWindow: ({ shell }, windowId) => shell.bridge.share('remoteWindowId', { id: windowId }),
};
