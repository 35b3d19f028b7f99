import type { IconName } from '#common/icons.ts';
import type { Job } from '../Job.ts';

export interface Format {
  /** The name in the menu, and over the dialog. */
  readonly label: string;
  readonly title: string;
  readonly icon: IconName;
  /** What the user will get. */
  readonly note: string;
  /** What the user of a board will get: its one page, about which nobody is asked. Without it boards do not offer the format. */
  readonly boardNote?: string;
  /** What the user is told when it fails. */
  readonly failure?: string;
  extension(pageCount: number): string;
  /** Ends the name of a file that would have that of another format. */
  readonly mark?: string;
  /** Each writer loads its library when it is first used. */
  write(job: Job): Promise<Blob>;
}

/** The formats to which a list of pages can be exported, in the order of the menu. */
const listed = {
  images: {
    label: 'Images',
    title: 'Export as images',
    icon: 'photo',
    note: 'A PNG picture of each page. Several come in one ZIP archive.',
    boardNote: 'A PNG picture of the whole board.',
    extension: (pageCount) => (pageCount > 1 ? 'zip' : 'png'),
    write: async (job) => (await import('./pictures.ts')).writePictures(job),
  },
  pdf: {
    label: 'PDF',
    title: 'Export as PDF',
    icon: 'file-type-pdf',
    note: 'One document with all the pages, to read, print and send.',
    boardNote: 'The whole board as a document, to read, print and send.',
    extension: () => 'pdf',
    write: async (job) => (await import('./pdf.ts')).writePDF(job),
  },
  interactivepdf: {
    label: 'Interactive PDF',
    title: 'Export as interactive PDF',
    icon: 'click',
    note: 'A PDF to click through: links jump to the exported pages, and web links open.',
    failure: 'Failed to create interactive PDF',
    extension: () => 'pdf',
    mark: 'interactive',
    write: async (job) => (await import('./pdf.ts')).exportInteractivePDF(job),
  },
  html: {
    label: 'HTML',
    title: 'Export as HTML',
    icon: 'file-type-html',
    note: 'One file to click through in any browser, also without a connection.',
    extension: () => 'html',
    write: async (job) => (await import('./html.ts')).writeHTML(job),
  },
  word: {
    label: 'Word',
    title: 'Export as Word document',
    icon: 'file-type-doc',
    note: 'A document with the name and the picture of each page.',
    extension: () => 'docx',
    write: async (job) => (await import('./word.ts')).writeWord(job),
  },
  ppt: {
    label: 'PowerPoint',
    title: 'Export as PowerPoint presentation',
    icon: 'file-type-ppt',
    note: 'A presentation with a slide for each page.',
    extension: () => 'pptx',
    write: async (job) => (await import('./slides.ts')).writeSlides(job),
  },
} satisfies Record<string, Format>;

export type ExportType = keyof typeof listed;
export const formats: Readonly<Record<ExportType, Format>> = listed;
export const exportTypes = Object.keys(formats) as readonly ExportType[];
