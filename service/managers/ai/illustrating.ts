import { marked } from 'marked';
import { findKind, writeKind } from '../../ai/kinds.ts';
import { Pictures } from '../../ai/Pictures.ts';
import type { Asking } from '../../ai/Requests.ts';
import { drawing, drawPicture } from './pictures.ts';

/** Refuses where no picture could be drawn, before somebody waits for the text. */
export function requirePictures({ caller, projectId }: Asking): void {
  caller.project(projectId, 'Editor', drawing);
  new Pictures().require();
}

/** Has a few pictures drawn for a markdown text, and puts each where the model wants it. They are named by their ids in the library. */
export async function illustrate(asking: Asking, text: string): Promise<string> {
  const { model, data, signal } = asking;
  const blocks = marked.lexer(text).filter(({ type }) => type !== 'space');
  const content = blocks.map(({ raw }, index) => `${index + 1} ${raw.trim().slice(0, 300)}`).join('\n');
  const request = { asked: 'illustrations', words: 'Choose the pictures.', content, data, model: data.modeltype, signal };
  const { pictures } = (await writeKind(model, findKind('illustrations') ?? '', request)) as { pictures: Picture[] };
  const drawn = new Map<number, string[]>();
  for (const { behind, shows } of pictures) {
    const { imageID } = await drawPicture({ ...asking, data: { reqid: data.reqid, prompt: shows, imagemodeltype: data.imagemodeltype } });
    const place = Math.min(behind, blocks.length);
    drawn.set(place, [...(drawn.get(place) ?? []), `![${shows.replaceAll(/[[\]\\]/g, '')}](${imageID})`]);
  }
  return blocks.flatMap(({ raw }, index) => [raw.trimEnd(), ...(drawn.get(index + 1) ?? [])]).join('\n\n');
}

interface Picture {
  readonly behind: number;
  readonly shows: string;
}
