import type { PilotAction } from '#contract/ai/autopilot.ts';
import { cutText } from '#contract/cut-text.ts';
import { parseCombo } from './acting/keys.ts';

/** Each removal is allowed anew. */
const removal = /\b(?:delete|remove|trash|clear|erase|discard|revoke)\b/i;

/**
 * A control that lets somebody else act for the user, as an agent that waits for that on their machine. Each of these is allowed anew, too.
 */
const consent = /(?:^|")(?:always )?(?:allow|approve|grant|trust)\b|\bon (?:your machine|this computer)\b/i;

/** Why the user is asked before a step, by the names of what it works. */
const reasons: readonly (readonly [RegExp, string])[] = [
  [/\b(?:delet|remov|trash|clear|eras|discard|revok|empty|reset|overwrit|permanently|leave)\w*/i, 'This may remove something'],
  [
    /\b(?:permission|access|role|rights|owner|admin|make (?:public|private)|can (?:edit|view)|transfer)\w*/i,
    'This changes who may do what',
  ],
  [/\b(?:shar(?:e|ing)|invit|publish|public link|embed code)\w*/i, 'This shares something'],
  [/\b(?:send|post|submit|reply|announce|notify|email|e-mail|summon|call everyone|bring everyone)\b/i, 'This sends something to others'],
  // An automation writes to people, too.
  [/^(?:run (?:now|again)|turn on)\b/i, 'This runs something in your name'],
  [/\b(?:sign out|log out|logout|buy|upgrade|subscribe|pay|close project)\b/i, 'This leaves the project'],
];

/** The fields in which Enter sends what was written. */
const messages = /\b(?:comment|message|chat|reply|mail|invite|cod(?:e|ing) session)\b/i;

/** The control that a step uses, as the user sees it. */
export interface Worked {
  /** The name of the control. */
  readonly name: string;
  /** The part of the window that it belongs to. */
  readonly region: string;
  /** The control only opens a menu or a panel, whose entries are asked about themselves. */
  readonly isOpener: boolean;
  /** The control answers a question that the window asks the user. */
  readonly isAnswer: boolean;
  /** One writes in it. */
  readonly isText: boolean;
}

/** The question for the user before a step that must not happen unasked; empty for any other. Never the model decides that. */
export function reasonToAsk(action: PilotAction, worked: Worked | undefined): string {
  if (action.do === 'key') return reasonForKey(action.keys, worked);
  if (!worked) return '';
  if (action.do === 'type') return action.enter ? reasonForEnter(worked) : '';
  if (action.do === 'drag') return removal.test(worked.name) ? 'This may remove something' : '';
  if (action.do === 'select') return reasonFor(`${worked.name} ${action.option}`);
  return ['click', 'dblclick'].includes(action.do) ? reasonForPress(worked) : '';
}

const reasonFor = (words: string) => reasons.find(([pattern]) => pattern.test(words))?.[1] ?? '';

function reasonForPress({ name, isOpener, isAnswer, isText }: Worked): string {
  if (isText || isOpener) return '';
  if (isAnswer) return /^(?:cancel|close|no|keep|not now|stay)\b/i.test(name) ? '' : 'The window asks you this';
  return consent.test(name) ? 'This lets somebody act in your name' : reasonFor(name);
}

const reasonForEnter = (worked: Worked) =>
  messages.test(`${worked.name} ${worked.region}`) ? 'This sends something to others' : reasonFor(worked.name);

function reasonForKey(keys: string, worked: Worked | undefined): string {
  const { key, mods } = parseCombo(keys);
  const isCommand = mods.ctrl || mods.meta;
  const isText = worked?.isText === true;
  const removes = key === 'Delete' || key === 'Backspace' || (isCommand && key.toLowerCase() === 'x');
  if (removes && !isText) return 'This may remove something';
  if (key !== 'Enter' && key !== ' ') return '';
  if (!worked) return '';
  return isText ? (key === 'Enter' ? reasonForEnter(worked) : '') : reasonForPress(worked);
}

/** The name for the later steps that "allow for this run" covers; undefined where each is asked anew. */
export function runAllowKey(action: PilotAction, label: string): string | undefined {
  if (!['click', 'dblclick', 'rightclick', 'select', 'type', 'upload'].includes(action.do) || removal.test(label) || consent.test(label))
    return undefined;
  const { do: kind, ref = '', option = '', text = '', enter = false, file = '' } = action as Partial<Record<string, string | boolean>>;
  return [kind, ref, option, kind === 'type' ? `${text}${enter ? '\n' : ''}` : '', file].join('|');
}

/** A step in words for the user. `nameOf` says what a ref stands for. */
export function actionLabel(action: PilotAction, nameOf: (ref: string) => string): string {
  switch (action.do) {
    case 'click':
      return `Click ${nameOf(action.ref)}`;
    case 'dblclick':
      return `Double-click ${nameOf(action.ref)}`;
    case 'rightclick':
      return `Right-click ${nameOf(action.ref)}`;
    case 'hover':
      return `Point at ${nameOf(action.ref)}`;
    case 'type':
      return `Type "${cutText(action.text, 40)}"${action.enter ? ' and press Enter' : ''}`;
    case 'key':
      return `Press ${action.keys}`;
    case 'drag': {
      const from = typeof action.from === 'string' ? nameOf(action.from) : 'from the board';
      return `Drag ${from} to ${typeof action.to === 'string' ? nameOf(action.to) : 'a new spot'}`;
    }
    case 'click_board':
      return 'Click the board';
    case 'draw':
      return 'Draw a stroke';
    case 'scroll':
      return 'Scroll';
    case 'select':
      return `Choose "${action.option}"`;
    case 'upload':
      return `Upload ${action.file || 'file'}`;
    case 'find':
      return `Look for "${action.text}"`;
    case 'generate':
      return `Ask Veka to create: ${cutText(action.prompt, 60)}`;
    case 'wait':
      return 'Wait';
    default:
      return action.do;
  }
}
