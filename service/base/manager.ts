import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import type { Call, Named } from '#contract/shapes.ts';
import type { RoomCommand } from '../rooms/commands.ts';
import type { Service } from '../Service.ts';
import type { Tables } from '../store/Database.ts';
import type { ServicePath } from './paths.ts';
import type { Guarded } from './rights.ts';

export { command, relayed } from '../rooms/commands.ts';
export { formPath, uploadPath } from './paths.ts';
export { anybody, countingGrowth, inProject, inProjectOrPublic, inSpace, signedIn } from './rights.ts';

/** All that one subject adds to the service: the default export of `managers/NAME.ts` or `managers/NAME/index.ts`, which may also list several. */
export interface Manager {
  tables?: Tables;
  /** The calls by the name of their manager in the contract. Several files may answer calls of the same one. */
  calls?: Record<string, Record<string, AnsweredCall>>;
  /** The handlers of other requests by method and address, as in "POST /upload" or "GET /view/:id". */
  paths?: Record<`${'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'} /${string}`, ServicePath>;
  /** What windows may send in a room, by its `cmd`. */
  commands?: Record<string, RoomCommand>;
  /** Gives the copy of a project what these tables hold of the original. */
  copyProject?(service: Service, from: ProjectRecord, to: ProjectRecord): void;
  /** Begins what runs by itself, once the service listens. */
  start?(service: Service): void;
  /** Removes what has expired: when the service starts, and then every hour. */
  tidy?(service: Service): void;
}

export interface AnsweredCall {
  call: Call;
  guarded: Guarded<never, unknown>;
}

/** Joins calls of the contract with who may make them and what they do. */
export function answer<Described extends Record<string, Call>>(
  described: Described,
  answers: NoInfer<Answers<Described>>,
): Record<string, AnsweredCall> {
  return Object.fromEntries(Object.entries(answers).map(([name, guarded]) => [name, { call: described[name] as Call, guarded }]));
}

type Answers<Described> = {
  [Name in keyof Described]?: Described[Name] extends Call<infer Arguments, infer Result> ? Guarded<Named<Arguments>, Result> : never;
};
