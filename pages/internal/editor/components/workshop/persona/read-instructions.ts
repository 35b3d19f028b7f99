import { readStored, writeStored } from '#common/utils/storage.ts';

/** The window's storage keeps under it what its user has read, or written. */
const READ = 'qz_persona_instructions_read';
const most = 40;

interface Character {
  readonly characterName: string;
  readonly characterRole: string;
  readonly characterBio: string;
  readonly systemPrompt: string;
}

/** The instructions that tell a model who a persona is. */
export function instructionsOf({ characterName: name, characterRole: role, characterBio: bio, systemPrompt: own }: Character): string {
  return [`Your name is ${name}.${role && ` You are: ${role}.`}`, bio, own].filter(Boolean).join('\n');
}

const known = (): readonly string[] => readStored(READ) ?? [];

/** Whether the user has read these instructions. That they stand on a board is no proof of it: every Editor can write there. */
export const haveRead = (instructions: string): boolean => known().includes(instructions);

export function noteRead(instructions: string): void {
  writeStored(READ, [...known().filter((each) => each !== instructions), instructions].slice(-most));
}
