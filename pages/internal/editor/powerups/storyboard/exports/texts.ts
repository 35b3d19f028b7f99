import { escapeCSV } from '#common/utils/csv.ts';
import { userLocale } from '#contract/locale.ts';
import { frameOrder, type Storyboard, type StoryboardFrame } from '#contract/powerups/storyboard.ts';
import { isPlainAction } from '../scripts/fountain.ts';
import { writeStoryboardJSON } from './formats.ts';

interface TextFormat {
  /** The ending of the file's name. */
  readonly ending: string;
  /** What the user hears when it is there. */
  readonly done: string;
  readonly write: (board: Storyboard) => string;
}

/** The formats that are texts, which the dialog writes by itself. */
export const textFormats = {
  csv: { ending: 'csv', done: 'CSV exported!', write: writeTable },
  json: { ending: 'json', done: 'JSON exported!', write: writeStoryboardJSON },
  txt: { ending: 'txt', done: 'Text exported!', write: writeText },
  markdown: { ending: 'md', done: 'Markdown exported!', write: writeMarkdown },
  fountain: { ending: 'fountain', done: 'Fountain exported!', write: writeFountain },
} as const satisfies Readonly<Record<string, TextFormat>>;

export const storyboardTitle = ({ settings }: Storyboard): string => settings.boardTitle || 'Storyboard';
/**
 * An empty title counts as missing, here as in the two functions beside it.
 */
export const sceneTitleOf = ({ title }: { readonly title?: string }): string => title || 'Main Story';
const frameTitleOf = ({ title }: StoryboardFrame) => title || 'Untitled';

/** The storyboard as CSV, with a column for each of the user's own fields. */
function writeTable(board: Storyboard): string {
  const fields = board.settings.storyboardSettings.customFields;
  const head = ['Frame #', 'Title', 'Description', 'Scene', ...fields.map(({ name }) => name ?? '')];
  const rows = frameOrder(board).map(({ frame, scene }) => {
    const { sequence, title = '', description = '', metadata } = frame;
    // Values are looked up by the id of the field, so two fields with one name still fill their
    // own columns. The order must match that of the head.
    return [String(sequence), title, description, sceneTitleOf(scene), ...fields.map(({ id }) => metadata[id] ?? '')];
  });
  return [head, ...rows].map((row) => row.map(escapeCSV).join()).join('\n');
}

function writeText(board: Storyboard): string {
  const title = storyboardTitle(board);
  const frame = (frame: StoryboardFrame) => [
    `[Frame ${frame.sequence}] ${frameTitleOf(frame)}`,
    ...(frame.description ? [frame.description] : []),
    '',
  ];
  // A scene without frames still gets its heading.
  const scenes = board.scenes.flatMap((scene) => [`--- ${sceneTitleOf(scene)} ---`, '', ...scene.frames.flatMap(frame)]);
  // Spreading the title counts whole code points, so an emoji outside the basic plane adds one
  // sign and not two. "Storm" gets five.
  return [title.toUpperCase(), '='.repeat([...title].length), '', ...scenes].join('\n');
}

function writeMarkdown(board: Storyboard): string {
  const { customFields } = board.settings.storyboardSettings;
  const frame = (frame: StoryboardFrame) => {
    // A field that is empty on this frame gets no line.
    const fields = customFields.filter(({ id }) => frame.metadata[id]).map(({ id, name }) => `- **${name}:** ${frame.metadata[id]}`);
    return [`### Frame ${frame.sequence}: ${frameTitleOf(frame)}`, frame.description ?? '', fields.join('\n')];
  };
  const scenes = board.scenes.flatMap((scene) => [`## ${sceneTitleOf(scene)}`, ...scene.frames.flatMap(frame)]);
  // Empty parts are dropped before joining, so a frame without description and fields leaves just
  // its heading, with no surplus empty lines.
  return `${[`# ${storyboardTitle(board)}`, ...scenes].filter(Boolean).join('\n\n')}\n`;
}

function writeFountain(board: Storyboard): string {
  const date = new Date().toLocaleDateString(userLocale());
  // The title page is a list of keys, one on each line, closed by an empty line. A line break in
  // the title would spoil it, hence inLine. The === is a page break.
  const head = [`Title: ${inLine(storyboardTitle(board))}`, 'Author: ', `Draft date: ${date}`, '', '===', ''];
  const frame = (frame: StoryboardFrame) => [
    // A bracket would end the note.
    `[[Frame ${frame.sequence}: ${inLine(frameTitleOf(frame)).replaceAll('[', '(').replaceAll(']', ')')}]]`,
    '',
    ...(frame.description?.trim() ? [asAction(frame.description), ''] : []),
  ];
  // The dot in front forces a heading whatever the title says. Dots and spaces of the title's own
  // go first, because two dots in a row make no heading: "..." ends as ".MAIN STORY" and "Harbor"
  // as ".HARBOR".
  const heading = (title: string) =>
    `.${
      inLine(title)
        .toUpperCase()
        .replace(/^[.\s]+/, '') || 'MAIN STORY'
    }`;
  // The empty lines between the parts are needed, as Fountain tells headings, notes and actions
  // apart by them.
  return [...head, ...board.scenes.flatMap((scene) => [heading(sceneTitleOf(scene)), '', ...scene.frames.flatMap(frame)])].join('\n');
}

/** Nothing in it hides the rest of the script. */
const visible = (text: string) => text.replaceAll('/*', '/ *').replaceAll('[[', '[ [');
/**
 * Folds all white space, so "A\n B" becomes "A B" and a title cannot run on into a line of its own
 * in the script.
 */
const inLine = (text: string) => visible(text.trim().replace(/\s+/g, ' '));

/** Lines that look like a heading, a name or the like are marked, so that they stay what they are. */
const asAction = (text: string) =>
  visible(text.trim())
    .split(/\r\n?|\n/)
    .map((line) => (isPlainAction(line.trim()) ? line : `!${line.trim()}`))
    .join('\n');
