import { tool } from 'ai';
import { expect, onTestFinished, test } from 'vitest';
import { z } from 'zod';
import { Model, type ModelEvent } from './Model.ts';
import { startTestOllama } from './startTestOllama.ts';

const signal = AbortSignal.timeout(60_000);
const instructions = 'You are kind.';

async function open(...given: Parameters<typeof startTestOllama>) {
  const server = await startTestOllama(...given);
  onTestFinished(server.close);
  const model = new Model({ QZ_AI: server.url });
  const talk = async (content: string) => {
    const said: ModelEvent[] = [];
    const weather = tool({ inputSchema: z.object({ town: z.string() }), execute: async ({ town }) => `Rain in ${town}` });
    for await (const part of model.talk({ instructions, history: [{ role: 'user', content }], tools: { weather }, signal }))
      said.push(part);
    return said;
  };
  return { server, model, talk };
}

test('a long request is read whole, though nobody has given Ollama a larger context', async () => {
  const { server, model, talk } = await open(() => ({ thinking: 'Hm.', content: 'Yes.' }));
  const long = `First. ${'word '.repeat(16_000)}Last.`;
  expect(await talk(long)).toContainEqual({ type: 'text', text: 'Yes.' });
  await talk('And now?');
  expect(server.read.map(({ messages }) => messages.map(({ content }) => content.slice(0, 9)))).toEqual([
    [instructions.slice(0, 9), 'First. wo'],
    [instructions.slice(0, 9), 'And now?'],
  ]);
  // A smaller context would load the model anew.
  expect(server.asked[1]?.options).toEqual(server.asked[0]?.options);
  expect(await model.context({ signal })).toBeGreaterThan(16_000);
});

test('it calls tools and hears their answers, and fills a shape', async () => {
  const call = { function: { name: 'weather', arguments: { town: 'Oslo' } } };
  const { server, model, talk } = await open(({ messages, format }) =>
    format ? { content: '{"town":"Rome"}' } : messages.at(-1)?.role === 'tool' ? { content: 'It rains.' } : { tool_calls: [call] },
  );
  const said = await talk('How is it in Oslo?');
  expect(said).toContainEqual(expect.objectContaining({ type: 'result', output: 'Rain in Oslo' }));
  expect(said.at(-1)).toMatchObject({ type: 'end' });
  expect(server.asked[1]?.messages.at(-2)).toMatchObject({ tool_calls: [call] });
  expect(server.asked[1]?.messages.at(-1)).toMatchObject({ role: 'tool', tool_name: 'weather', content: 'Rain in Oslo' });
  const filled = await model.fill(z.object({ town: z.string() }), { instructions, words: 'Where?', signal });
  expect(filled).toEqual({ town: 'Rome' });
  expect(server.asked[2]?.format).toMatchObject({ properties: { town: { type: 'string' } } });
});

test('a picture is read as one', async () => {
  const { server, model } = await open(() => ({ content: '{}' }), { capabilities: ['vision'] });
  const png = Buffer.from('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==', 'base64');
  await model.fill(z.object({}), { instructions, words: 'What is this?', pictures: [png], signal });
  expect(server.asked[0]?.messages[1]).toMatchObject({ content: 'What is this?', images: [png.toString('base64')] });
});

test('where the memory is small, it is asked for less, and what then does not fit is refused and not cut', async () => {
  const { server, model, talk } = await open(() => ({ content: 'Yes.' }), { memory: 10_000 });
  await talk('Hi');
  expect(server.read).toHaveLength(1);
  expect(await model.context({ signal })).toBe(8192);
  await expect(talk('word '.repeat(10_000))).rejects.toThrow('too long');
  expect(server.read).toHaveLength(1);
});

test('a model without tools is said to be one', async () => {
  const { talk } = await open(() => ({ content: 'Yes.' }), { capabilities: [] });
  await expect(talk('Hi')).rejects.toThrow('This model cannot use tools');
});
