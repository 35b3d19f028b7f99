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

/** So much room do the properties of a screen need, with the page of a phone beside them. */
export const leastBeside = 650;
const leftSides = 550;

/** In a narrow window, whoever draws screens calls the sidebar when it is needed. */
export const beginsAside = (): boolean => !qz_main.IDEAMODE && innerWidth < leastBeside + leftSides;
