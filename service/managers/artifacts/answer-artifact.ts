/*
 * Sends the prompt of a running application to the model as a single user message and gathers the
 * streamed text. The application gets that text trimmed or, if its options ask for JSON, the
 * parsed value; text that cannot be parsed becomes a ModelRefusal.
 */
import { codeIn } from '../../ai/coding/write-code.ts';
import { ModelRefusal } from '../../ai/model/problems.ts';
import type { AnyAsking } from '../../ai/Requests.ts';

const plain = 'You answer questions of a small application on a team board. Say what is asked for, and nothing around it.';
const inJSON = `${plain} Answer with one JSON value, without a code fence.`;

/** Answers what a running application asks. */
export async function answerArtifact({ model, data, signal }: AnyAsking): Promise<unknown> {
  // Object() turns missing or null options into an empty object, so taking json out cannot throw.
  const { json } = Object(data.opts) as { readonly json?: unknown };
  const request = { instructions: json === true ? inJSON : plain, model: data.modeltype, signal };
  let text = '';
  for await (const said of model.talk({ ...request, history: [{ role: 'user', content: data.prompt }] }))
    if (said.type === 'text') text += said.text;
  return json === true ? valueIn(text) : text.trim();
}

function valueIn(text: string): unknown {
  try {
    return JSON.parse(codeIn(text));
  } catch {
    throw new ModelRefusal('unusable');
  }
}
