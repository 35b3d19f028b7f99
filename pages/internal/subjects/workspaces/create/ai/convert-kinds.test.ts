/*
 * Runs validateExperienceFile on files at and around its limits and compares one string for each
 * row. For an accepted file that is its attachType and attachMime, for a refused one the heading
 * of the dialog that the user gets. The check looks at name, type and size alone, so the files
 * need no content.
 */
import { expect, test } from 'vitest';
import { closeDialogs } from '#common/widgets/dialog.ts';
import { type ConvertKind, validateExperienceFile } from './convert-kinds.ts';

/** Nobody has to make a file of 50 MB. */
const file = (name: string, type: string, size = 1) => Object.defineProperty(new File([], name, { type }), 'size', { value: size });

const pdfRefusal = 'PDF too large. Maximum size is 5MB.';
const textRefusal = 'Document too large. Maximum size is 500KB.';
const noTranscript = 'Only .txt, .md or .pdf transcripts are supported';
const noDocument = 'Only text-based files and PDFs are supported (txt, md, csv, json, html, xml, pdf)';

// The limits are inclusive: a PDF of 5_242_880 bytes, which is 5 × 1024 × 1024, passes and one
// byte more is refused; text stops likewise after 512_000. NOTES.MD has no type, passes by its
// ending and gets text/plain.
test.each<[ConvertKind, File, string]>([
  ['document', file('NOTES.MD', ''), 'doc text/plain'],
  ['document', file('a.csv', 'text/csv'), 'doc text/csv'],
  ['transcript', file('a.csv', 'text/csv'), noTranscript],
  ['transcript', file('a.csv', ''), noTranscript],
  ['transcript', file('a.vtt', 'text/vtt'), 'doc text/vtt'],
  ['transcript', file('a.json', 'application/json'), noTranscript],
  ['document', file('a.bin', 'application/json'), 'doc application/json'],
  ['document', file('a.xlsx', ''), noDocument],
  ['document', file('a.pdf', '', 5_242_880), 'doc application/pdf'],
  ['document', file('a.pdf', 'application/pdf', 5_242_881), pdfRefusal],
  ['document', file('a.txt', 'text/plain', 512_000), 'doc text/plain'],
  ['transcript', file('a.txt', 'text/plain', 512_001), textRefusal],
  ['image', file('a.png', 'image/png', 51_201_023), 'image undefined'],
  ['whiteboard', file('a.png', 'image/png', 51_201_023), 'whiteboard undefined'],
  ['image', file('a.png', 'image/png', 51_201_024), 'File size cannot exceed 50 MB'],
  ['whiteboard', file('a.png', ''), 'Please select an image file'],
])('as a %s, %o is: %s', async (kind, given, expected) => {
  // Not awaited yet: a refusal stays pending until the click below answers its dialog, so awaiting
  // here would hang.
  const checking = validateExperienceFile(kind, given);
  const question = document.querySelector<HTMLElement>('dialog');
  const refusal = question?.querySelector('h2')?.textContent;
  question?.querySelector('button')?.click();
  const checked = await checking;
  expect(checked ? `${checked.attachType} ${checked.attachMime}` : refusal).toBe(expected);
  closeDialogs();
});
