import { writeStoredText } from '#common/utils/storage.ts';

const key = 'qzWorkspaceSidebarHidden';

/** The user's own choice; that the sidebar steps aside by itself is never stored. */
export function isHiddenByUser(): boolean {
  try {
    return localStorage.getItem(key) === 'yes';
  } catch {
    return false;
  }
}

export const storeHidden = (isHidden: boolean): void => writeStoredText(key, isHidden ? 'yes' : 'no');
