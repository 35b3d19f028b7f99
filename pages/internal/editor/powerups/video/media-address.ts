import { addressNow } from '#common/media/picture-address.ts';
import { QZ_Global } from '#common/QZ_Global.ts';

/** The present address of a stored sound or recording: in the project's library, below the service's own address, or on the web. */
export const mediaAddress = (stored: string): string =>
  stored.startsWith('/') && !/\/projects\/[^/]+\/images\//.test(stored)
    ? new URL(stored, QZ_Global.serverURL()).href
    : addressNow(stored) || stored;
