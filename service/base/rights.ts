import { z } from 'zod';
import { isPlainData } from '#contract/plain-data.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { ProjectRecord, Role } from '#contract/records/ProjectRecord.ts';
import { projectId, spaceId } from '#contract/shapes.ts';
import { NotSignedIn, Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import { PublicLinks, type VisitedProject } from '../store/PublicLinks.ts';
import type { Caller, Reach } from './Caller.ts';

type Answer<Result> = Result | Promise<Result>;

/** The right that a call needs. With `of`, the role is needed in the project or workspace that the request names. */
export type Right = { who: 'anybody' | 'signedIn' } | { who: Role; of: 'project' | 'space'; orVisitor?: true };

/** The work of a call or path, behind the check of the right to ask for it. */
export interface Guarded<Given, Result> {
  right: Right;
  /** Refuses whoever may not do this. A path that takes a file asks before it stores one; without this only who is signed in may send any. */
  check?(asking: CallContext, given: Given): unknown;
  /** It replaces a text, and has the gate count only what that grows by. */
  countsGrowth?: true;
  run(asking: CallContext, given: Given): Answer<Result>;
}

export interface CallContext {
  service: Service;
  /** Undefined without a proof that holds. */
  caller: Caller | undefined;
  /** The id of the project or workspace that the right is about. */
  subject: string;
  /** The cookies of the request. */
  cookies?: string;
}

/** A call for everybody, signed in or not: the work checks for itself what it is given. */
export const anybody = <Given, Result>(
  work: (service: Service, given: Given, caller: Caller | undefined, cookies?: string) => Answer<NoInfer<Result>>,
  check?: (service: Service, given: NoInfer<Given>) => unknown,
): Guarded<Given, Result> => ({
  right: { who: 'anybody' },
  ...(check && { check: ({ service }, given) => check(service, given) }),
  run: ({ service, caller, cookies }, given) => work(service, given, caller, cookies),
});

/** A call for every signed-in user. Whatever it reaches of others it asks of `caller.project` or `caller.space`. */
export const signedIn = <Given, Result>(work: (caller: Caller, given: Given) => Answer<NoInfer<Result>>): Guarded<Given, Result> => ({
  right: { who: 'signedIn' },
  run: (asking, given) => work(callerOf(asking), given),
});

/** A call for users with at least this role in the project that the first `projectId` of the shape names. */
export const inProject = <Given, Result>(
  role: Role,
  work: (caller: Caller, project: ProjectRecord, given: Given) => Answer<NoInfer<Result>>,
  reach?: Reach,
): Guarded<Given, Result> => ({
  right: { who: role, of: 'project' },
  check: (asking) => callerOf(asking).project(asking.subject, role, reach),
  run: (asking, given) => work(callerOf(asking), callerOf(asking).project(asking.subject, role, reach), given),
});

/** Reading for the members of a project, and `visit` for the visitors of its public link, who must not learn who its members are. */
export const inProjectOrPublic = <Given, Result>(
  work: (caller: Caller, project: ProjectRecord, given: Given) => Answer<NoInfer<Result>>,
  visit: (service: Service, project: VisitedProject, given: Given, cookies?: string) => Answer<NoInfer<Result>>,
): Guarded<Given, Result> => ({
  right: { who: 'Reviewer', of: 'project', orVisitor: true },
  run(asking, given) {
    const { service, caller, subject, cookies } = asking;
    const member = caller && service.projects.find(caller.user, subject);
    if (member) return work(caller, member, given);
    const links = service.use(PublicLinks);
    const visited = links.visit(subject, cookies);
    if (!visited) return inProject<Given, Result>('Reviewer', work).run(asking, given);
    const answer = visit(service, visited, given, cookies);
    if (!(answer instanceof Promise)) return answer;
    // It shows what was there when its turn came: by then the link may be closed, or have a key.
    return answer.then((shown) => {
      links.checkSame(visited, cookies);
      return shown;
    });
  },
});

/** A call for users with at least this role in the workspace that the first `spaceId` of the shape names. */
export const inSpace = <Given, Result>(
  role: Role,
  work: (caller: Caller, space: AtelionRecord, given: Given) => Answer<NoInfer<Result>>,
  reach?: Reach,
): Guarded<Given, Result> => ({
  right: { who: role, of: 'space' },
  check: (asking) => callerOf(asking).space(asking.subject, role, reach),
  run: (asking, given) => work(callerOf(asking), callerOf(asking).space(asking.subject, role, reach), given),
});

/** For a call that replaces a text again and again: whoever writes there would soon have said too much. */
export const countingGrowth = <Given, Result>(guarded: Guarded<Given, Result>): Guarded<Given, Result> => ({
  ...guarded,
  countsGrowth: true,
});

/** A call or path as the service runs it: who asks, then the shape, then the right, then the work. */
export class Entrance {
  readonly #subjectPath: string[];

  constructor(
    readonly name: string,
    readonly shape: z.ZodObject,
    readonly guarded: Guarded<never, unknown>,
  ) {
    const { right } = guarded;
    if (!right) throw new Error(`${name} does not say who may ask for it`);
    const path = 'of' in right ? pathTo(right.of === 'project' ? projectId : spaceId, shape) : [];
    if (!path) throw new Error(`${name} needs a role, but its shape has no projectId or spaceId`);
    this.#subjectPath = path;
  }

  /** Refuses early, before a large request is read. */
  admit(caller: Caller | undefined): void {
    if (!caller && !this.isOpen) throw new NotSignedIn();
  }

  /** Whether somebody without an account may ask. */
  get isOpen(): boolean {
    const { right } = this.guarded;
    return right.who === 'anybody' || 'orVisitor' in right;
  }

  /** Refuses before a file is stored, by the fields that came in front of it. Members may send them behind it. */
  check(service: Service, caller: Caller | undefined, fields: Record<string, unknown>): void {
    const { success, data } = this.shape.safeParse(fields);
    if (caller && !success) return;
    if (!success) throw new Refusal(notUnderstood);
    if (this.guarded.check) this.guarded.check({ service, caller, subject: this.#subjectIn(data) }, data as never);
    else if (!caller) throw new NotSignedIn();
  }

  /** The work gets `beside` with the checked fields. */
  run(service: Service, caller: Caller | undefined, fields: unknown, beside?: object, cookies?: string): unknown {
    this.admit(caller);
    const given = checkShape(this.shape, fields);
    if (caller && !this.guarded.countsGrowth) service.gate.keepRoomForCall(service.folder, caller, given);
    return this.guarded.run({ service, caller, cookies, subject: this.#subjectIn(given) }, { ...given, ...beside } as never);
  }

  #subjectIn(given: unknown): string {
    const subject = this.#subjectPath.reduce<unknown>((value, name) => Reflect.get(Object(value), name), given);
    return typeof subject === 'string' ? subject : '';
  }
}

/** A shape may bring its own words for what is wrong. */
export function checkShape<Value>(shape: z.ZodType<Value>, value: unknown): Value {
  if (!isPlainData(value)) throw new Refusal(notUnderstood);
  const { data, error } = shape.safeParse(value, { error: () => notUnderstood });
  if (!error) return data;
  const { message, path } = error.issues[0] as z.core.$ZodIssue;
  throw new Refusal(message === notUnderstood && path.length > 0 ? `${notUnderstood} (${path.join('.').slice(0, 100)})` : message);
}

export const notUnderstood = 'The service cannot understand this request.';

function callerOf({ caller }: CallContext): Caller {
  if (!caller) throw new NotSignedIn();
  return caller;
}

function pathTo(wanted: z.ZodType, shape: z.core.$ZodType): string[] | undefined {
  if (shape === wanted) return [];
  if (shape instanceof z.ZodOptional || shape instanceof z.ZodNullable) return pathTo(wanted, shape.unwrap());
  if (!(shape instanceof z.ZodObject)) return undefined;
  for (const [name, field] of Object.entries(shape.shape)) {
    const rest = pathTo(wanted, field);
    if (rest) return [name, ...rest];
  }
  return undefined;
}
