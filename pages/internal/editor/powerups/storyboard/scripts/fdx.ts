/*
 * Turns a Final Draft document into the tokens and frames of a script. The text is parsed as XML,
 * its title page gives the title, and the paragraphs of its body become tokens, from which the
 * frames and the list of characters are made. Text that cannot be parsed ends in a script without
 * frames whose warning says why, so callers need not catch an error for it.
 */
import { type Speech, type Token, tokensToFrames } from './screenplay.ts';
import { type ReadScript, type Script, transition } from './script.ts';

/** Reads a screenplay in the XML of Final Draft. What is no XML gives no frames, and says why. */
export const readFDX: ReadScript = (text, { frameMode } = {}) => {
  let page: Document;
  try {
    // Nothing may stand before the declaration.
    page = new DOMParser().parseFromString(text.trim(), 'application/xml');
  } catch (error) {
    return unreadable(`Failed to parse XML: ${(error as Error).message}`);
  }
  // Browsers tend to report broken XML as an element within the parsed page and not as an
  // exception. The namespace keeps an element of that name in the script itself from counting as a
  // failure.
  const [problem] = page.getElementsByTagNameNS('http://www.w3.org/1999/xhtml', 'parsererror');
  if (problem) return unreadable(`XML parsing error: ${(problem.querySelector('div') ?? problem).textContent.trim()}`);
  const titlePage = parseTitlePage(page);
  const tokens = parseContent(page);
  return {
    title: titlePage.title || 'Untitled Screenplay',
    metadata: { ...titlePage, characters: extractCharacters(tokens) },
    frames: tokensToFrames(tokens, writeSpeech, frameMode),
    tokens,
    warnings: [],
  };
};

const unreadable = (warning: string): Script => ({ title: 'Parse Error', frames: [], metadata: {}, warnings: [warning] });

/**
 * With parentheticals the parts stand on lines of their own: 'ANNA', '(softly)', 'Hello'. Without
 * them the name gets a colon: 'ANNA:', 'Hello'.
 */
const writeSpeech = ({ character, dialogue, parentheticals }: Speech) =>
  parentheticals.length > 0 ? [character, ...parentheticals.map((text) => `(${text})`), dialogue].join('\n') : `${character}:\n${dialogue}`;

function parseTitlePage(page: Document): Record<'title' | 'author' | 'contact' | 'copyright' | 'draftDate', string> {
  const contents = page.getElementsByTagName('TitlePage')[0]?.getElementsByTagName('Content') ?? [];
  const paragraphs = [...contents].flatMap((content) => [...content.getElementsByTagName('Paragraph')]);
  // The title is the first paragraph that has no type or one with 'title' in it, and whose text is
  // 1 to 99 characters long. Blanks count, as nothing is trimmed here.
  const isTitle = (paragraph: Element) => {
    const type = paragraph.getAttribute('Type') ?? '';
    const { length } = extractText(paragraph);
    return (!type || /title/i.test(type)) && length > 0 && length < 100;
  };
  const found = paragraphs.find(isTitle);
  return { title: found ? extractText(found) : '', author: '', contact: '', copyright: '', draftDate: '' };
}

export function extractText(element: Element): string {
  // One line can be split into several runs, for example where its style changes. They are joined
  // without a blank, so 'He' and 'llo' give 'Hello'.
  const texts = [...element.getElementsByTagName('Text')];
  return texts.length > 0 ? texts.map(({ textContent }) => textContent).join('') : element.textContent;
}

/** What somebody has noted or summed up beside the script is no part of it. */
const beside = 'ScriptNote, SceneProperties';

function parseContent(page: Document): Token[] {
  const tokens: Token[] = [];
  // The speech that is still open. The same object is already in `tokens`, so what is added to it
  // here shows up there.
  let speech: (Speech & { dialogue: string; parentheticals: string[] }) | undefined;
  // Notes can hold paragraphs too, which would otherwise turn into action. They leave the page
  // itself, so this must come before the paragraphs are collected.
  for (const element of page.querySelectorAll(beside)) element.remove();
  // Only direct children of the root count, because the title page has a `Content` of its own.
  const body = [...page.documentElement.children].filter(({ tagName }) => tagName === 'Content');
  for (const paragraph of body.flatMap((content) => [...content.getElementsByTagName('Paragraph')])) {
    // Two who speak at once stand in a paragraph of their own.
    if (paragraph.getElementsByTagName('Paragraph').length > 0) continue;
    const type = paragraph.getAttribute('Type') ?? '';
    const text = extractText(paragraph).trim();
    // One parenthesis is cut from each end, '(softly)' to 'softly', as `writeSpeech` puts them
    // back.
    if (speech && type === 'Parenthetical') speech.parentheticals.push(text.replace(/^\(|\)$/g, ''));
    else if (speech && type === 'Dialogue') speech.dialogue = [speech.dialogue, text].filter(Boolean).join('\n');
    else {
      // Any other paragraph ends the speech, even an empty one. Dialogue that follows without a
      // new name has no speaker and becomes action.
      speech = undefined;
      if (!text) continue;
      if (type === 'Character') {
        speech = { type: 'dialogue', character: text, dialogue: '', parentheticals: [] };
        tokens.push(speech);
      } else if (type === 'Scene Heading') tokens.push({ type: 'heading', text, sceneNumber: paragraph.getAttribute('Number') || null });
      else tokens.push({ type: type === 'Transition' || transition.test(text) ? 'transition' : 'action', text });
    }
  }
  return tokens;
}

/** All who speak, by their names alone. */
function extractCharacters(tokens: readonly Token[]): string[] {
  const names = tokens.flatMap((token) => (token.type === 'dialogue' ? withoutExtension(token.character) : []));
  // Somebody who speaks ten times is listed once. Names left empty are dropped.
  return [...new Set(names)].filter(Boolean).sort();
}

function withoutExtension(character: string): string {
  // 'ANNA (V.O.)' gives 'ANNA'. When nothing stands before the parenthesis, as in '(V.O.)', the
  // cut would leave an empty name, so the whole text is kept.
  const name = character.trim();
  return name.endsWith(')') ? name.slice(0, Math.max(name.lastIndexOf('('), 0)).trim() || name : name;
}
