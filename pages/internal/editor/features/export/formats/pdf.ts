import { Workers } from '#common/utils/Workers.ts';
import type { DrawnPage, Job } from '../Job.ts';
import { linksOf } from '../links.ts';
import { tellPlayedOnly } from '../missing.ts';
import type { PDFOrder, PrintedPage } from './pdf-worker.ts';

export interface Paper {
  readonly size: 'A4' | 'A3' | 'Letter' | 'Legal';
  readonly orientation: 'portrait' | 'landscape';
}

/** A page unit is a point, unless the pages are fitted to paper. That of a local project begins with a title page. */
export async function writePDF(job: Job): Promise<Blob> {
  const heading = job.editor.projectObj?.drawingType === 'mindcove' ? 'Mindcove project' : 'UI wireframe project';
  const pages = await job.draw('pdf');
  return bind({
    title: job.title,
    heading: qz_main.FILEMODE ? heading : undefined,
    paper: job.options.paper,
    sheets: pages.flatMap((drawn) => [printed(drawn), ...wholeOf(drawn)]),
  });
}

/** Exports a PDF whose links work as in the prototype: they lead to a page of the same document, or to the web. */
export async function exportInteractivePDF(job: Job): Promise<Blob> {
  const { editor, options, title } = job;
  const pages = await job.draw('pdf');
  tellPlayedOnly(job.pages);
  const linked = pages.map((drawn) => {
    const links = linksOf(editor, drawn, pages).map(({ box, target }) => ({ box, target }));
    return { ...printed(drawn), links };
  });
  return bind({ title, showHighlights: options.showHighlights, sheets: [...linked, ...pages.flatMap(wholeOf)] });
}

const printed = ({ bytes, width, height, scale }: DrawnPage): PrintedPage => ({ bytes, width, height, scale });

/** What shows only in part on a page follows it. */
const wholeOf = ({ whole }: DrawnPage): Uint8Array<ArrayBuffer>[] => whole.flatMap(({ bytes, more = [] }) => [bytes, ...more]);

/** Of a full board this takes half a second, in which the user is answered. */
async function bind(order: PDFOrder): Promise<Blob> {
  const binder = new Workers<PDFOrder, Uint8Array<ArrayBuffer>>(
    () => new Worker(new URL('./pdf-worker.ts', import.meta.url), { type: 'module' }),
    1,
  );
  try {
    return new Blob([await binder.run(order, [])], { type: 'application/pdf' });
  } finally {
    binder.end();
  }
}
