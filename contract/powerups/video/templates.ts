import { isRecord } from '../../plain-data.ts';

/** A video that others start from, perhaps in several shapes. */
export interface VideoTemplate {
  readonly doc: unknown;
  readonly alts?: readonly unknown[];
  readonly title?: unknown;
}

interface Size {
  readonly w: number;
  readonly h: number;
}

/** A template of a whole video; nothing for one of a single page. */
export function videoTemplate(given: unknown): VideoTemplate | undefined {
  if (!isRecord(given)) return undefined;
  if (isRecord(given.doc)) return { doc: given.doc, title: given.title, alts: Array.isArray(given.alts) ? given.alts : [] };
  return Array.isArray(given.pages) ? { doc: given, title: given.title } : undefined;
}

/** The shape of a template that comes nearest to that of a scene. */
export function shapeFor({ doc, alts = [] }: VideoTemplate, scene: Size | undefined): unknown {
  const shapes = [doc, ...alts].flatMap((each) => {
    const size = sizeOfTemplate(each);
    return size ? [{ each, ratio: size.w / size.h }] : [];
  });
  if (!scene || shapes.length < 2) return doc;
  const distance = (ratio: number) => Math.abs(Math.log((ratio * scene.h) / scene.w));
  return shapes.reduce((best, next) => (distance(next.ratio) < distance(best.ratio) - 1e-9 ? next : best)).each;
}

/** The size of a template: that of its first scene, or of the one page that it is. */
export function sizeOfTemplate(given: unknown): Size | undefined {
  const page = isRecord(given) && Array.isArray(given.pages) ? given.pages[0] : given;
  const { w, h } = Object(page);
  return w > 0 && h > 0 ? { w, h } : undefined;
}
