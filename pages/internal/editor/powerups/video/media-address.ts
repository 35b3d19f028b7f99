import { addressNow } from '#common/media/picture-address.ts';
import { QZ_Global } from '#common/QZ_Global.ts';

/** Where a stored sound or recording lies now: in the project's library, below the service's own address, or on the web. */
export const mediaAddress = (stored: string): string =>
  stored.startsWith('/') && !/\/projects\/[^/]+\/images\//.test(stored)
    ? new URL(stored, QZ_Global.serverURL()).href
    : addressNow(stored) || stored;
