import type { PickedFiles } from '#contract/powerups/artifact/messages.ts';

const unavailable = 'not-available';

/** Has the user's own agent answer what an application asks, or else the service. A failure is a code or a sentence. */
export async function askForApplication(prompt: string, options: { readonly json: boolean; readonly fast: boolean }): Promise<unknown> {
  const { rtc, editorController } = qz_main;
  const own = editorController?.agentBridgeController?.artifactAi(prompt, options);
  if (own) return readAnswer(await own, options.json);
  if (!rtc) throw new Error(unavailable);
  return rtc.artifactToolCall(prompt, options);
}

/** Has a picture drawn into the library of the project. */
export async function drawForApplication(prompt: string): Promise<PickedFiles> {
  const { rtc } = qz_main;
  if (!rtc) throw new Error(unavailable);
  const { imageID, name } = await rtc.artifactImageCall({ prompt });
  return { items: [{ url: `qzlib:${imageID}`, name }] };
}

/** Lets the user choose a file of the project, or bring one. */
export async function pickForApplication(accept: 'image' | 'pdf' | 'any'): Promise<PickedFiles> {
  const library = await qz_main.editorController?.use('imageController');
  if (!library) throw new Error(unavailable);
  const file = await library.pick('Choose a file for this artifact', accept === 'any' ? 'file' : accept);
  if (!file) throw new Error('cancelled');
  return { items: [{ url: `qzlib:${file.id}`, name: file.name }] };
}

/** An agent may put a fence around its JSON. */
function readAnswer(text: string, isJSON: boolean): unknown {
  if (!isJSON) return text;
  try {
    return JSON.parse(text.replace(/^\s*```\w*\n?|\n?```\s*$/g, ''));
  } catch {
    throw new Error('ai-error');
  }
}
