import type { EditFields } from '#contract/rooms/edits.ts';
import type { QZ_Page } from './QZ_Page.ts';

/** No side of a page is given a greater length, in page units. */
export const longestSide = 30_000;

/** The settings for the size of pages: the project has them for all, and a page may have its own. */
export interface SizeSettings {
  /** "sizeless", "custom", or the name of a preset. */
  sizeType?: string;
  origWidth?: number;
  origHeight?: number;
  /** The page grows with its content. */
  autoResize?: boolean;
}

export type SizeRecord = EditFields['projectSize'] & Omit<EditFields['pageSize'], 'pageid'>;

/** The size settings that apply to a page. Where the project has never had any, a page keeps the size that it was stored with. */
export function sizeSettingsOf(page: QZ_Page | null, project: SizeSettings | null): Required<SizeSettings> {
  const isOwn = page && (page.overrideSize || (project?.sizeType !== 'sizeless' && !project?.origWidth));
  const { sizeType = 'custom', origWidth = 0, origHeight = 0, autoResize = false } = (isOwn ? page : project) ?? {};
  const type = isOwn && !page.overrideSize ? 'custom' : sizeType;
  return { sizeType: origWidth > 0 && origHeight > 0 ? type : 'sizeless', origWidth, origHeight, autoResize };
}

/** The size settings as co-editors get them. A project that has none has no `projectSizeType` either. */
export function sizeRecordOf(page: QZ_Page, project: SizeSettings): SizeRecord {
  const { origWidth = 0, origHeight = 0, sizeType = '', autoResize = true } = project;
  return {
    projectWidth: origWidth,
    projectHeight: origHeight,
    projectSizeType: sizeType,
    projectAutoSize: autoResize,
    pageID: page.eid,
    pageWidth: page.origWidth,
    pageHeight: page.origHeight,
    pageSizeType: page.sizeType,
    pageAutoSize: page.autoResize,
    pageOverride: page.overrideSize,
  };
}

export function takeProjectSize(project: SizeSettings | null, record: EditFields['projectSize']): void {
  const { projectWidth, projectHeight, projectSizeType, projectAutoSize } = record;
  const size = { origWidth: Number(projectWidth) || 0, origHeight: Number(projectHeight) || 0 };
  if (project) Object.assign(project, size, { sizeType: String(projectSizeType), autoResize: projectAutoSize === true });
}

export function takePageSize(page: QZ_Page, record: EditFields['pageSize']): void {
  const { pageWidth, pageHeight, pageSizeType, pageAutoSize, pageOverride } = record;
  const size = { origWidth: Number(pageWidth) || 0, origHeight: Number(pageHeight) || 0 };
  Object.assign(page, size, { sizeType: String(pageSizeType), autoResize: pageAutoSize === true, overrideSize: pageOverride === true });
}
