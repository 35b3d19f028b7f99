/*
 * Splits the words of a command into positional words and options, and turns wrong input into an
 * error that ends the run.
 */
import { isVersionString } from '#contract/versions.ts';

/** An option that no value follows is true. */
export type CommandOptions = Record<string, string | true | undefined>;

/**
 * An option takes the next word as its value unless that is an option too: "verify m.json --zip
 * a.zip" gives the positional words verify and m.json, and zip as a.zip.
 */
export function parseArgs(words: string[]): { positional: string[]; options: CommandOptions } {
  const positional: string[] = [];
  const options: CommandOptions = {};
  for (const [at, word] of words.entries()) {
    const next = words[at + 1];
    if (isOption(word)) options[word.slice(2)] = next === undefined || isOption(next) ? true : next;
    else if (!isOption(words[at - 1] ?? '')) positional.push(word);
  }
  return { positional, options };
}

export const optionText = (option: CommandOptions[string]): string | undefined => (option === true ? undefined : option);

/**
 * The fallback serves only an absent option; one without a value is true, and is refused.
 */
export function versionOption(options: CommandOptions, name: string, fallback?: string): string {
  const version = options[name] ?? fallback;
  return isVersionString(version) ? version : stop(`--${name} must be a version, as 1.2.3`);
}

/** Ends the run with this message. */
export function stop(message: string): never {
  throw new Error(message);
}

const isOption = (word: string) => word.startsWith('--');
