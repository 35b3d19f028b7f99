import { downloadWithNotice } from '../utils/download.ts';
import { display_ActionIndicator } from '../utils/notices.ts';
import { fetchFile } from './picture-address.ts';

/** Saves an uploaded file on this machine. In a window of its own it would stay blank: what users upload runs with no rights there. */
export async function downloadStored(address: string, name: string): Promise<void> {
  const response = address ? await fetchFile(address).catch(() => undefined) : undefined;
  const file = response?.ok && (await response.blob().catch(() => undefined));
  if (file) downloadWithNotice(file, name);
  else display_ActionIndicator('This file could not be downloaded');
}
