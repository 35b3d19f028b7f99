/*
 * Builds a PowerPoint file from a job's drawn pages, one slide each, with the page name in a title
 * placeholder and the picture centred beneath it.
 */
import Presentation from 'pptxgenjs';
import type { Job } from '../Job.ts';
import { fitInto, printable } from './fit.ts';

/** The box of the heading in inches, on a wide slide. */
const heading = { x: 0.5, y: 0.25, w: 12.33, h: 0.6 };
const room = { x: 0.5, y: 1, width: 12.33, height: 6.15 };
const inchesPerUnit = 1 / 96;

/** A slide for each page, with its name as the title. */
export async function writeSlides(job: Job): Promise<Blob> {
  const slides = Object.assign(new Presentation(), {
    layout: 'LAYOUT_WIDE',
    title: printable(job.title),
    author: 'Quazel',
    company: '',
    subject: '',
  });
  const options = { name: 'name', type: 'title', ...heading, fontSize: 22, bold: true, align: 'left', valign: 'middle' } as const;
  // addSlide finds this master by 'Page' and addText finds the placeholder by 'name', so each pair
  // of strings has to change together.
  slides.defineSlideMaster({ title: 'Page', objects: [{ placeholder: { options, text: '' } }] });
  for (const drawn of await job.draw('png')) {
    const name = printable(drawn.page.pageName);
    const { width: w, height: h } = fitInto(drawn, room, 1.5 * inchesPerUnit);
    // Half of the space left over goes before the picture: one 8.33 inches wide starts at 0.5 + 4
    // / 2 = 2.5.
    const place = { x: room.x + (room.width - w) / 2, y: room.y + (room.height - h) / 2, w, h };
    const slide = slides.addSlide({ masterName: 'Page' }).addText(name, { placeholder: 'name' });
    slide.addImage({ data: `image/png;base64,${drawn.bytes.toBase64()}`, altText: name, ...place });
  }
  return (await slides.write({ outputType: 'blob' })) as Blob;
}
