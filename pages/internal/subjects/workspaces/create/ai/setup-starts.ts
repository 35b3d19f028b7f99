/*
 * Holds the wording, the icon and the opening dialog of the starts that make an empty board, as
 * plain data that opens nothing by itself.
 */
import type { IconName } from '#common/icons.ts';
import type { AIStart } from '#contract/ai/start.ts';

/**
 * A kind added here also needs an entry in setupStarts, because the Record asks for each one. The
 * dialog has a name of its own: 'claudecode' opens 'localagent'.
 */
export type SetupKind = 'claudecode' | 'connectors';

interface SetupStart {
  readonly label: string;
  readonly title: string;
  readonly desc: string;
  readonly note: string;
  readonly button: string;
  readonly icon: IconName;
  /** What the new board opens with. */
  readonly dialog: AIStart['dialog'];
}

/** Empty boards that begin with setting something up. */
export const setupStarts: Readonly<Record<SetupKind, SetupStart>> = {
  claudecode: {
    label: 'Your own agent',
    title: 'Work with your own agent',
    desc: 'An agent on this computer answers and draws on the new board, in the place of Quazel AI.',
    note: 'It uses no AI credits',
    button: 'Create a board and pair it',
    icon: 'robot',
    dialog: 'localagent',
  },
  connectors: {
    label: 'Your apps',
    title: 'Start from your apps',
    desc: 'Connect your mail, calendar or notes, and have boards made of what they hold.',
    note: 'Only you can ask about them',
    button: 'Create a board and connect',
    icon: 'plug',
    dialog: 'connectors',
  },
};
