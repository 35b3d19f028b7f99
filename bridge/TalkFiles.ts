import { createHash } from 'node:crypto';
import { appendFileSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import type { ModelMessage } from 'ai';
import { lastTurns, type Past } from '#service/ai/assistant/Memory.ts';

/** The conversations that are remembered: those that boards have gone on with last. */
const mostTalks = 200;

/** A line of a file. The numbers are those of the whole conversation by then. */
interface KeptTurn {
  readonly said: readonly ModelMessage[];
  readonly picture?: string;
  readonly numbers: readonly (readonly [cid: string, number: number])[];
}

/** What boards have said to the user's agent until they reset it, also before this program was started: a file for each conversation. */
export class TalkFiles {
  constructor(private readonly folder: string) {}

  of(secret: string, session: string): Past {
    const file = this.fileOf(secret, session);
    const kept = readTurns(file);
    const numbers = new Map(kept.at(-1)?.numbers);
    const turns = kept.map(({ said, picture }) => ({ said, picture: picture === undefined ? picture : Buffer.from(picture, 'base64') }));
    return {
      numbers,
      recall: (tokens) => lastTurns(turns.toReversed(), tokens),
      add: ({ said, picture }) => {
        const turn = {
          said,
          ...(picture && { picture: Buffer.from(picture).toString('base64') }),
          numbers: [...numbers],
        } satisfies KeptTurn;
        mkdirSync(this.folder, { recursive: true, mode: 0o700 });
        // Where the last line was cut off, as by a full disk, only that is lost.
        appendFileSync(file, `\n${JSON.stringify(turn)}`, { mode: 0o600 });
        this.dropOldest();
      },
    };
  }

  forget(secret: string, session: string): void {
    rmSync(this.fileOf(secret, session), { force: true });
  }

  /** Nobody learns the secret of a board from the name. */
  private fileOf(secret: string, session: string): string {
    return join(
      this.folder,
      createHash('sha256')
        .update(JSON.stringify([secret, session]))
        .digest('hex'),
    );
  }

  private dropOldest(): void {
    const names = readdirSync(this.folder);
    if (names.length <= mostTalks) return;
    const files = names.map((name) => ({ path: join(this.folder, name), date: statSync(join(this.folder, name)).mtimeMs }));
    for (const { path } of files.toSorted((one, other) => other.date - one.date).slice(mostTalks)) rmSync(path, { force: true });
  }
}

function readTurns(file: string): KeptTurn[] {
  let lines: readonly string[];
  try {
    lines = readFileSync(file, 'utf8').split('\n');
  } catch {
    return [];
  }
  return lines.flatMap((line) => {
    try {
      return line ? (JSON.parse(line) as KeptTurn) : [];
    } catch {
      return [];
    }
  });
}
