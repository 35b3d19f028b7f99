import type { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { matchesSearch } from '#contract/search.ts';

/** A part of the view of a workspace, with the items that its search admits. */
export interface SpaceSection {
  code: 'drawings' | 'files';
  label: string;
  items: QZ_Project[];
}

/**
 * Sorts the items of a workspace into its sections, in the order that its members gave them. The service searches the default workspace
 * itself.
 */
export function sectionsOf(
  { id, projects = [], lastSearch = '', sections }: QZ_Atelion,
  admits = (_item: QZ_Project) => true,
): SpaceSection[] {
  const term = id === 'default' ? '' : lastSearch.trim();
  const shown = projects.filter(({ title, isdeleted }) => !isdeleted && matchesSearch(title, term)).filter(admits);
  const drawings: SpaceSection = { code: 'drawings', label: 'Projects', items: shown.filter((item) => !isDesignFile(item)) };
  const files: SpaceSection = { code: 'files', label: 'Design files', items: shown.filter(isDesignFile) };
  return sections.startsWith(files.code) ? [files, drawings] : [drawings, files];
}

export function countProjectTypes(all: QZ_Project[]): { drawings: number; files: number } {
  const items = all.filter(({ isdeleted }) => !isdeleted);
  const files = items.filter(isDesignFile).length;
  return { drawings: items.filter(({ projectType }) => projectType !== 'thirdpartyapp').length - files, files };
}

export const isDesignFile = ({ projectType }: QZ_Project): boolean => projectType === 'designfile' || projectType === 'designembed';
