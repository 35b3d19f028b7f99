import { formWanted } from '#contract/ai/board.ts';
import type { Diagram, DiagramKind } from '#contract/diagram.ts';
import type { Writing } from './Requests.ts';

/** What a window reads. */
export const diagramReply = (diagram: Diagram): Record<string, unknown> => ({ generateddiagram: JSON.stringify(diagram) });

type Form = DiagramKind | 'board' | 'screen' | 'design' | 'mood';

/** The first that fits: a name says more than what the drawing shows, as a database in a cloud. */
const named: readonly (readonly [Form, RegExp])[] = [
  ['mood', /\bmood ?boards?\b/i],
  ['design', /\b(posters?|flyers?|invitations?|banners?)\b/i],
  ['flow', /\bflow ?charts?\b/i],
  ['sequence', /\bsequence\b/i],
  ['dbdiagram', /\b(schema|er diagram|entity|database diagram)\b/i],
  ['cloudarchitecture', /\b(architecture|infrastructure|aws|azure|google cloud|gcp|kubernetes|cluster)\b/i],
  ['dbdiagram', /\bdatabases?\b/i],
  ['flow', /\b(process|workflow|steps|diagram)\b/i],
  ['screen', /\b(screen|wireframe|page|form|app|dashboard|website|sketchy)\b/i],
  ['board', /\b(notes?|stickies|brainstorm\w*|ideas|retro\w*)\b/i],
];
const forms = {
  steps: 'flow',
  cloud: 'cloudarchitecture',
  database: 'dbdiagram',
  messages: 'sequence',
  notes: 'board',
  screen: 'screen',
} as const;

/** The form that fits the words. Where they do not name it, a first, tiny request asks the model. */
export async function formFor(words: string, { model, data, signal }: Writing, isDiagram = false): Promise<Form> {
  const isOffered = (form: Form) => !isDiagram || !['board', 'screen', 'design', 'mood'].includes(form);
  const [known] = named.find(([form, pattern]) => isOffered(form) && pattern.test(words)) ?? [];
  if (known) return known;
  // Where notes stand, more of them are meant.
  if (data.usualForm === 'board' && !isDiagram) return 'board';
  const shown = examples.filter(({ answer }) => isOffered(forms[answer.form]));
  const { answer } = await model.fill(formWanted, {
    words,
    instructions: choosing,
    examples: shown,
    signal,
    ...(data.modeltype && { model: data.modeltype }),
  });
  const form = forms[answer.form];
  return isOffered(form) ? form : 'flow';
}

const choosing =
  'You say in which form something is drawn: the steps of something with its decisions, servers and services in a cloud, the tables of a database, messages between people or systems one after the other, notes with thoughts, or the screen of an application. In doubt it is the steps.';
const examples = Object.entries({
  'the way of a refund': 'steps',
  'Load balancer, two web servers and a cache': 'cloud',
  'What happens between browser and server when I sign in': 'messages',
  'customers with their orders and invoices': 'database',
  'risks of our launch': 'notes',
  'sign in with email and password': 'screen',
  'how we hire people': 'steps',
} as const).map(([words, form]) => ({ words, answer: { form } }));
