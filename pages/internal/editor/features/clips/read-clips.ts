import type { Clip, ClippedPage } from '#contract/clips.ts';
import type { PaintObject } from '#contract/paint-object.ts';
import { isRecord, parsedJSON } from '#contract/plain-data.ts';
import type { ClipSource } from '#subjects/clips/QZ_Snipjar.ts';

/** The elements of a captured page. Rejects where there are none. */
export async function readClippedPaint({ parts }: Clip, source: ClipSource): Promise<PaintObject[]> {
  const read = parsedJSON((await source.getText(parts.paint ?? '')) ?? '');
  const isWhole = ({ container }: PaintObject) => isRecord(container?.bounds) && isRecord(container.styles);
  const objects = Array.isArray(read) ? (read as PaintObject[]).filter(isWhole) : [];
  if (objects.length === 0) throw new Error('This page cannot be read.');
  return objects;
}

/** Reads the texts of a clipped page; all are empty where it cannot be read. */
export async function readClippedPage({ parts }: Clip, source: ClipSource): Promise<ClippedPage> {
  const { pagedata, metadata } = Object(parsedJSON((await source.getText(parts.html ?? '')) ?? ''));
  const { caption, title, domain } = Object(metadata);
  const text = (value: unknown) => (typeof value === 'string' ? value : '');
  return { pagedata: text(pagedata), metadata: { caption: text(caption), title: text(title), domain: text(domain) } };
}
