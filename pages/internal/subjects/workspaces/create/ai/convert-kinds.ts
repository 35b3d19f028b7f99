import type { IconName } from '#common/icons.ts';
import { alert } from '#common/widgets/questions.ts';
import { overLimit } from '#subjects/assistant/QZ_AIAttachWidget.ts';
import { pictureTooLarge } from '#subjects/assistant/upload-prompt-picture.ts';

export type ConvertKind = 'transcript' | 'document' | 'whiteboard' | 'image';

interface Experience {
  /** The name in menus. */
  readonly label: string;
  /** What a file picker offers. */
  readonly accept: string;
  /** What is asked for where the user says nothing else. */
  readonly prompt: string;
  readonly title: string;
  readonly desc: string;
  readonly formats: string;
  readonly icon: IconName;
}

const textTypes = ['md', 'txt', 'csv', 'json', 'xml', 'html', 'htm', 'rtf', 'log', 'yaml', 'yml'];

/** The files of which Veka makes a board. */
export const experienceConvertKinds: Readonly<Record<ConvertKind, Experience>> = {
  transcript: {
    label: 'Transcript',
    accept: '.txt,.md,.pdf,text/*,application/pdf',
    prompt: 'Notes with what was said, by topic',
    title: 'Convert a transcript',
    desc: 'What was said in a meeting or an interview becomes notes by topic.',
    formats: 'TXT, MD or PDF',
    icon: 'message-2',
  },
  document: {
    label: 'Document',
    accept: `${textTypes.map((type) => `.${type}`).join(',')},.pdf,text/*,application/json,application/xml,application/pdf`,
    prompt: 'Mind map of this document',
    title: 'Convert a document',
    desc: 'Notes, plans and requirements become something to look at together.',
    formats: 'TXT, MD, CSV, JSON, HTML, XML or PDF',
    icon: 'file-text',
  },
  whiteboard: {
    label: 'Whiteboard photo',
    accept: 'image/*',
    prompt: 'Notes with everything on this whiteboard, by topic',
    title: 'Convert a whiteboard',
    desc: 'What stands on a real whiteboard or pinboard becomes notes that you can move.',
    formats: 'Any picture',
    icon: 'camera',
  },
  image: {
    label: 'Picture',
    accept: 'image/*',
    prompt: 'Draw what this picture shows',
    title: 'Convert a picture',
    desc: 'Screenshots, sketches and diagrams become something that you can change.',
    formats: 'Any picture',
    icon: 'photo',
  },
};

/** A file that Veka may have, and how it is to be read. */
export interface StartFile {
  readonly file: File;
  readonly attachType: 'doc' | 'image' | 'whiteboard';
  /** The type of a document, for a system that does not tell it. */
  readonly attachMime?: string;
}

/** Checks a file before it is converted; null for one that cannot be, and the user has read why. */
export async function validateExperienceFile(kind: ConvertKind, file: File): Promise<StartFile | null> {
  const refusal = kind === 'transcript' || kind === 'document' ? documentRefusal(kind, file) : pictureRefusal(file);
  if (refusal) {
    await alert(refusal);
    return null;
  }
  if (kind === 'image' || kind === 'whiteboard') return { file, attachType: kind };
  return { file, attachType: 'doc', attachMime: file.type || (isPdf(file) ? 'application/pdf' : 'text/plain') };
}

const isPdf = ({ type, name }: File) => type === 'application/pdf' || /\.pdf$/i.test(name);

/** A table is no transcript, though it is text. */
function isText(kind: 'transcript' | 'document', { type, name }: File): boolean {
  if (kind === 'transcript' && /\.csv$/i.test(name)) return false;
  const endings = kind === 'transcript' ? ['txt', 'md'] : textTypes;
  const isNamedSo = endings.some((ending) => name.toLowerCase().endsWith(`.${ending}`));
  return isNamedSo || type.startsWith('text/') || (kind === 'document' && /^application\/(json|xml)$/.test(type));
}

function documentRefusal(kind: 'transcript' | 'document', file: File): string | undefined {
  if (isPdf(file)) return overLimit('pdf', file.size);
  if (isText(kind, file)) return overLimit('text', file.size);
  return kind === 'transcript'
    ? 'Only .txt, .md or .pdf transcripts are supported'
    : 'Only text-based files and PDFs are supported (txt, md, csv, json, html, xml, pdf)';
}

const pictureRefusal = (file: File) => (file.type.startsWith('image/') ? pictureTooLarge(file) : 'Please select an image file');
