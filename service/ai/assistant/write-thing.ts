import type { Make, WorkStep } from '#contract/ai/board-work.ts';
import type { ContentWriter } from '../writer.ts';
import { readContent } from './change-document.ts';
import type { Workplace } from './Workplace.ts';

interface Wanted extends Pick<Make, 'kind' | 'title' | 'content'> {
  readonly writer: ContentWriter;
  /** The class of a component, or the `aitype`, by which it is asked for. */
  readonly asked: string;
  /** Whether its pictures are drawn at once. */
  readonly isDrawn: boolean | undefined;
}

/** Something new, by the content that a model has written, as the window shows it. */
export async function writeThing(
  { things, size, query, brandFor, illustrate }: Workplace,
  { kind, writer, asked, title, content, isDrawn }: Wanted,
): Promise<Extract<WorkStep, { do: 'show' }>['answer']> {
  const { componentData, refWidth } = query.reference ?? {};
  const alike = componentData && { reference: JSON.parse(componentData), ...(refWidth && { viewportWidth: refWidth }) };
  const ofPage = kind === 'screen' && size && { modifyData: size, fillsPage: things.length === 0 };
  const data = { prompt: title, container: true, ...ofPage, ...alike };
  const reply = writer.reply(readContent(writer.answers, content), { asked, data, brand: brandFor?.(asked) });
  const written = (await writer.finish?.(reply)) ?? reply;
  const { device, ...fields } = isDrawn && illustrate ? await illustrate(asked, written) : written;
  return asked.startsWith('QZ_')
    ? { aitype: 'gencomp', comp: asked, charts: 'generatedcharts' in fields, data: fields }
    : { aitype: asked, ...(device !== undefined && { apptype: device }), data: { ...data, ...fields } };
}
