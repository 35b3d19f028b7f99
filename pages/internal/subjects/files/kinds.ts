import { htmlEncode } from '#common/utils/escaping.ts';
import type { NewProjectFiles } from '#contract/main/files.ts';
import { pagePresetArray } from './page-presets.ts';

/** The extension of a local project file says which kind of project it holds. */
export type ProjectFileKind = 'wire' | 'dsgn' | 'flow' | 'ddoc' | 'board';

const kinds: readonly ProjectFileKind[] = ['wire', 'dsgn', 'flow', 'ddoc', 'board'];

/** A path of no known kind is taken for wireframes. */
export const projectFileKindOf = (path: string): ProjectFileKind => kinds.find((kind) => path.toLowerCase().endsWith(`.${kind}`)) ?? 'wire';

/** The names of the service for each kind of project. */
export const drawingTypes: Record<ProjectFileKind, string> = {
  wire: 'wireframe',
  flow: 'flow',
  dsgn: 'designer',
  ddoc: 'doc',
  board: 'mindcove',
};

/** A project of the former application for site maps. */
export const isOldSiteMap = ({
  projectType = '',
  drawingType,
}: {
  readonly projectType?: string;
  readonly drawingType?: string;
}): boolean => drawingType === 'sitemap' && ['app', 'uidrawing'].includes(projectType);

/** The size of a page, in page units. */
export interface PageSize {
  readonly width: number;
  readonly height: number;
}

/** A project that has no page yet: the editor adds the first one. Without a size its pages grow with their content. */
export const blankProject = (kind: ProjectFileKind, category: string, size?: PageSize): NewProjectFiles => ({
  'project.xml': `<qzproject><settings${sizeAttributes(size)}><mode>${kind === 'flow' ? 'flow' : 'mock'}</mode><fidelity>${category === 'qzofflinesketchcomps' ? 'sketch' : 'wire'}</fidelity></settings>${kind === 'board' ? dots : ''}</qzproject>`,
  'category.xml': categoryXml(category || 'qzofflineallcomps'),
});

/** The palette of a project. */
export const categoryXml = (category: string): string => `<category>${htmlEncode(category)}</category>`;

const dots = '<grid type="mesh" meshType="dotted" size="50" lineColor="#cccccc" showInViewer="true"></grid>';

function sizeAttributes(size?: PageSize): string {
  if (!size) return '';
  const { value } = pagePresetArray.find(({ width, height }) => width === size.width && height === size.height) ?? { value: 'custom' };
  return ` sizeType="${value}" origWidth="${size.width}" origHeight="${size.height}" autoResize="false"`;
}
