import type { IconName } from '#common/icons.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { iconOfService } from './designs/embeds/services.ts';

/** The picture of what kind of item it is. */
export function projectIconOf({
  projectType,
  drawingType,
  category,
}: Pick<QZ_Project, 'projectType' | 'drawingType' | 'category'>): IconName {
  if (projectType === 'designembed' || projectType === 'thirdpartyapp') return category === 'zeplin' ? 'diamond' : iconOfService(category);
  if (projectType === 'powerup' || projectType === 'powerupproject') return 'plug';
  const icons: { [kind: string]: IconName } =
    projectType === 'designfile'
      ? { image: 'photo', pdf: 'file-type-pdf', video: 'video', audio: 'volume' }
      : { mindcove: 'sticker-2', flow: 'route', designer: 'shape', doc: 'file', sitemap: 'sitemap' };
  return icons[projectType === 'designfile' ? category : drawingType] ?? (projectType === 'uidrawing' ? 'layout' : 'file');
}
