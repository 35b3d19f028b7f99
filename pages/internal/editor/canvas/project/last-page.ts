import { readStored, writeStored } from '#common/utils/storage.ts';

const keyOf = (project: string) => `qzLastPage ${project}`;

/** The page on which somebody has left a project on this machine: it opens there again. */
export const lastPageOf = (project: string): string => readStored<string>(keyOf(project)) ?? '';

export const keepLastPage = (project: string, eid: string): void => writeStored(keyOf(project), eid);
