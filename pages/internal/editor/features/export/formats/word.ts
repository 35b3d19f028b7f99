import { Document, HeadingLevel, ImageRun, type ISectionOptions, Packer, Paragraph } from 'docx';
import type { DrawnPage, Job } from '../Job.ts';
import { fitInto, printable } from './fit.ts';

/** What an A4 page leaves within its margins and beneath a heading, in pixels. */
const room = { portrait: { width: 600, height: 860 }, landscape: { width: 930, height: 530 } };

const styles = { default: { heading1: { run: { font: 'Arial', size: 32, bold: true, color: '1D2422' } } } };

/** A page of the document for each page, turned as suits its picture. */
export async function writeWord(job: Job): Promise<Blob> {
  const sections = (await job.draw('png')).map(sectionOf);
  return Packer.toBlob(new Document({ title: printable(job.title), creator: 'Quazel', lastModifiedBy: 'Quazel', styles, sections }));
}

function sectionOf(drawn: DrawnPage): ISectionOptions {
  const orientation = drawn.width > drawn.height ? 'landscape' : 'portrait';
  const { width, height } = fitInto(drawn, room[orientation]);
  const name = printable(drawn.page.pageName);
  const picture = new ImageRun({ type: 'png', data: drawn.bytes, transformation: { width, height }, altText: { name, description: name } });
  return {
    properties: { page: { size: { orientation } } },
    children: [
      new Paragraph({ text: name, heading: HeadingLevel.HEADING_1, spacing: { after: 160 } }),
      new Paragraph({ children: [picture] }),
    ],
  };
}
