import type { Change } from './changes.ts';

/** The page that an edit changes; empty for the project's list of pages and its title. */
export function documentOf({ pageid = '', changeobj }: { cmd: string; pageid?: string; changeobj?: Change }): string {
  return changeobj?.type === 'updateProjectTitle' ? '' : pageid;
}
