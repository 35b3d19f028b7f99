/*
 * Serves SCIM 2.0 to the provider of a team: descriptions without a token, and users with one.
 * Each path is wrapped by `scimPath`, which turns a `Refusal` into an error of SCIM. For users,
 * `scim` finds the team by its token, reads the fields, runs a check if there is one, finds the
 * team again and hands a `Members` for that team to the work. A PATCH first goes through
 * `readOperation`, which brings each operation into the shape that `Members.change` takes.
 */
import type { FastifyReply, FastifyRequest } from 'fastify';
import { z } from 'zod';
import { lastName as namePart, newUsername } from '#contract/account-shapes.ts';
import { id, text } from '#contract/shapes.ts';
import { anybody, type Manager } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { configuration, listResponse, resourceTypes, schemas, userSchema } from './scim-schemas.ts';
import { Teams } from './Teams.ts';
import { takeIntoTeam } from './take-into-team.ts';

/**
 * The id is that of the row in `provisioned`, so it lasts only as long as the team keeps the
 * member.
 */
type Member = UserRow & { id: string; externalId: string };

/** What a provider may change of a member. An address changes only by its mailed link. */
const changes = z.object({
  name: z.object({ givenName: namePart.optional(), familyName: namePart.optional() }).optional(),
  active: z.union([z.boolean(), z.stringbool()]).optional(),
  /** What the provider itself calls the member. */
  externalId: text.nullish(),
});
/**
 * PATCH reads by these strict shapes, so an unknown field is an error that `readOperation` can
 * name. POST and PUT read by `changes`, which drops unknown fields silently.
 */
const operations = z.strictObject({ ...changes.shape, name: z.strictObject(changes.shape.name.unwrap().shape).optional() });
const operation = z.object({ op: text, path: text.optional(), value: z.unknown().optional() });
const number = z.coerce.number().int();

/**
 * Ends in a condition so that callers can add theirs with AND. The first parameter is the team,
 * which keeps every search within it.
 */
const members = 'SELECT users.*, id, externalId FROM provisioned JOIN users USING (username) WHERE provisioned.company = ?';

/** The users of SCIM 2.0, by which a team's provider adds members and shuts them out. It sees only those whom it has brought. */
export const scimPaths: Manager['paths'] = {
  'GET /scim/v2/ServiceProviderConfig': described(() => configuration),
  'GET /scim/v2/ResourceTypes': described(() => listResponse(resourceTypes)),
  'GET /scim/v2/ResourceTypes/:id': described((id) => resourceTypes.find((type) => type.id === id)),
  'GET /scim/v2/Schemas': described(() => listResponse(schemas)),
  'GET /scim/v2/Schemas/:id': described((id) => schemas.find((schema) => schema.id === id)),
  'GET /scim/v2/Users': scim({ filter: text.optional(), startIndex: number.default(1), count: number.default(100) }, (members, given) => {
    const [, name = '', sought] = /^(userName|externalId) eq "(.*)"$/i.exec(given.filter ?? '') ?? [];
    // Compared with undefined, because an empty text between the quotes is a valid search:
    // `externalId eq ""` finds the members without one.
    if (given.filter && sought === undefined)
      throw new WrongRequest('Only userName and externalId can be filtered, by eq.', 'invalidFilter');
    // Without a filter `sought` is undefined, and the list holds all members of the team.
    const all = members.list(/^u/i.test(name) ? { username: sought } : { externalId: sought });
    const startIndex = Math.max(given.startIndex, 1);
    // SCIM counts from 1 and `slice` from 0: startIndex 3 with count 2 takes slice(2, 4). A start
    // below 1 counts as 1, and a negative count gives an empty page that still tells the total.
    const Resources = all.slice(startIndex - 1, startIndex - 1 + Math.max(given.count, 0)).map((member) => members.show(member));
    return listResponse(Resources, all.length, startIndex);
  }),
  'POST /scim/v2/Users': scim(
    { userName: newUsername, ...changes.shape },
    (members, given, reply) => {
      // The account has to exist before it can take the names and the externalId. With `active`
      // false it is added and closed at once.
      const member = members.change(members.add(given.userName), given);
      const resource = members.show(member);
      reply.code(201).header('location', resource.meta.location);
      return resource;
    },
    (teams, team, { userName }) => teams.checkDomain(team, userName),
  ),
  'GET /scim/v2/Users/:id': scim({ id }, (members, { id }) => members.show(members.get(id))),
  'PUT /scim/v2/Users/:id': scim({ id, ...changes.shape }, (members, given) => members.show(members.change(given.id, given))),
  'PATCH /scim/v2/Users/:id': scim({ id, Operations: z.array(operation).max(100) }, (members, { id, Operations }) => {
    // `map` reads all operations before the first is applied, so one that cannot be read refuses
    // the request while nothing has changed yet.
    for (const change of Operations.map(readOperation)) members.change(id, change);
    return members.show(members.get(id));
  }),
  /** What the member made stays for the team. */
  'DELETE /scim/v2/Users/:id': scim({ id }, (members, { id }) => members.remove(id)),
};

/** Answers whatever a provider may know before it has a token. */
function described(find: (id: string) => object | undefined) {
  return scimPath(async (_service, { id }) => find(String(id)) ?? Promise.reject(new Refusal('There is no such description.', 404)));
}

/** A path for whoever has a team's token. */
function scim<Shapes extends z.ZodRawShape>(
  shapes: Shapes,
  work: (members: Members, given: z.output<z.ZodObject<Shapes>>, reply: FastifyReply) => object | undefined,
  check?: (teams: Teams, team: string, given: z.output<z.ZodObject<Shapes>>) => Promise<void>,
) {
  // The token is looked up before the fields are read, so without a known one the answer is 401
  // whatever the fields hold.
  return scimPath(async (service, fields, { request, reply }) => {
    const teams = service.use(Teams);
    const findTeam = () => {
      const team = teams.findByToken(request.headers.authorization?.replace(/^Bearer /i, '') ?? '');
      if (!team) throw new Refusal('This token is not known.', 401);
      return team;
    };
    const team = findTeam();
    const { data: given, error } = z.object(shapes).safeParse(fields);
    // Only the first problem is told, with its place: a first operation without `op` is reported
    // at Operations.0.op.
    if (error) throw new WrongRequest(`${error.issues[0]?.path.join('.')}: ${error.issues[0]?.message}`, 'invalidValue');
    await check?.(teams, team, given);
    // The token may have been replaced in the meantime.
    const answer = () => work(new Members(service, findTeam()), given, reply);
    // Reading needs no more than the answer. The other methods may open or close accounts and run
    // inside `changeRights`, where `answer` looks up the token once more.
    return request.method === 'GET' ? answer() : service.rooms.changeRights(answer);
  });
}

/** Whatever is wrong is answered as an error of SCIM. */
function scimPath(answer: (service: Service, fields: Record<string, unknown>, exchange: Exchange) => Promise<object | undefined>) {
  // The outer shape lets everything through, so that wrong fields reach the inner check and are
  // answered in the form of SCIM.
  return {
    shape: z.looseObject({}),
    guarded: anybody(async (service, { request, reply, ...fields }: Exchange & Record<string, unknown>) => {
      // Set before the work, so that errors carry this type too.
      reply.type('application/scim+json');
      try {
        return await answer(service, fields, { request, reply });
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        const { status, message: detail } = error;
        // A wrong request brings its own word, and a conflict is told as uniqueness. Others, such
        // as 401 or 404, go without a scimType.
        const scimType = error instanceof WrongRequest ? error.scimType : status === 409 ? 'uniqueness' : undefined;
        reply.code(status);
        return { schemas: ['urn:ietf:params:scim:api:messages:2.0:Error'], status: String(status), ...(scimType && { scimType }), detail };
      }
    }),
  };
}

interface Exchange {
  readonly request: FastifyRequest;
  readonly reply: FastifyReply;
}

/**
 * A refusal with status 400 that also carries the word by which SCIM names the mistake.
 */
class WrongRequest extends Refusal {
  constructor(
    message: string,
    readonly scimType: 'invalidFilter' | 'invalidPath' | 'invalidValue' | 'mutability',
  ) {
    super(message, 400);
  }
}

/**
 * The members of one team. An instance is made for each answer, after the token was looked up for
 * the second time, and no method reaches an id of another team.
 */
class Members {
  constructor(
    private readonly service: Service,
    private readonly team: string,
  ) {}

  /**
   * A search value left out becomes null, and `coalesce` then compares the column with itself,
   * which is true for each row as long as the column is not null. The order is fixed by date and
   * id, so that pages of separate requests fit together.
   */
  list({ username, externalId }: { username?: string | undefined; externalId?: string | undefined }): Member[] {
    return this.service.database.all(
      `${members} AND username = coalesce(?, username) AND externalId = coalesce(?, externalId) ORDER BY createDate, id`,
      this.team,
      username ?? null,
      externalId ?? null,
    );
  }

  /**
   * An id of another team gets the same answer as one that does not exist.
   */
  get(id: string): Member {
    const member = this.service.database.get<Member>(`${members} AND id = ?`, this.team, id);
    if (!member) throw new Refusal('There is no such user.', 404);
    return member;
  }

  /** The member as its provider reads it. */
  show({ id, externalId, username, firstName, lastName, isActive, createDate }: Member) {
    return {
      schemas: [userSchema],
      id,
      ...(externalId && { externalId }),
      userName: username,
      name: { givenName: firstName, familyName: lastName },
      emails: [{ value: username, primary: true }],
      active: isActive === 1,
      meta: { resourceType: 'User', created: new Date(createDate).toISOString(), location: `${this.service.url}scim/v2/Users/${id}` },
    };
  }

  /** Answers the id. Somebody who was removed comes back, and who has an account of their own brings it along. */
  add(username: string): string {
    // This looks only among the members of this team. An account outside it goes on to
    // `takeIntoTeam`.
    if (this.list({ username }).length > 0) throw new Refusal('There is an account with this address already.', 409);
    const former = this.service.accounts.find(username);
    // Must come before `takeIntoTeam`, which returns at once for a closed account and would leave
    // it without a row in `provisioned`.
    if (former && !former.isActive) this.reopen(former);
    takeIntoTeam(this.service, this.team, username);
    // `takeIntoTeam` answers the user without the id from `provisioned`, so the member is read
    // again.
    return this.list({ username })[0]?.id ?? '';
  }

  /**
   * A field that is undefined stays as it is. Reopening comes first, so that its refusal leaves
   * the names untouched.
   */
  change(id: string, { name, active, externalId }: z.output<typeof changes>): Member {
    const member = this.get(id);
    const { username, firstName, lastName, isActive } = member;
    if (active && !isActive) this.reopen(member);
    // An empty first name keeps the old one, while an empty last name is stored and so clears it.
    this.service.database.run(
      'UPDATE users SET firstName = ?, lastName = ? WHERE username = ?',
      name?.givenName || firstName,
      name?.familyName ?? lastName,
      username,
    );
    // Null clears the externalId, and undefined leaves it.
    if (externalId !== undefined) this.service.database.run('UPDATE provisioned SET externalId = ? WHERE id = ?', externalId ?? '', id);
    // Only an open account is closed here. One that is closed already keeps its `closedBy`, or a
    // team could claim a closing that was not its own and undo it later.
    if (active === false && isActive) {
      this.service.accounts.setActive(member, false);
      this.service.database.run('UPDATE users SET closedBy = ? WHERE username = ?', this.team, username);
    }
    return this.get(id);
  }

  /** Whom somebody else has shut out stays so. */
  private reopen(user: UserRow): void {
    if (user.closedBy !== this.team) throw new Refusal('Whoever runs this service has closed this account.', 403);
    this.service.accounts.setActive(user, true);
  }

  /**
   * The account has to be closed first, since `change` finds the member by the row that is deleted
   * next. The user stays with `closedBy` set to this team, and by that `add` can reopen it later.
   */
  remove(id: string): undefined {
    this.change(id, { active: false });
    this.service.database.run('DELETE FROM provisioned WHERE id = ?', id);
  }
}

/** Reads one change of an account, and refuses a field that accounts do not have: a directory relies on what it was told has changed. */
function readOperation({ op, path = '', value }: z.output<typeof operation>): z.output<typeof changes> {
  const isRemoved = op.toLowerCase() === 'remove';
  // The prefix of the schema goes before the split, because its 2.0 contains a dot.
  const names = path
    .replace(new RegExp(`^${userSchema}:?`, 'i'), '')
    .split('.')
    .filter(Boolean);
  // Builds from the inside out: the path name.givenName with the value Ada becomes { name: {
  // givenName: 'Ada' } }. Without a path the value itself is the object of changes. Removing is
  // read as setting an empty text.
  const nested = names.reduceRight<unknown>((inner, name) => ({ [name]: inner }), isRemoved ? '' : value);
  const { data, error } = operations.safeParse(spelled(nested));
  if (data && (!isRemoved || data.name || data.externalId === '')) return data;
  const isUnknown = error?.issues.some(({ code }) => code === 'unrecognized_keys');
  // Without a path the fields of the value are named instead.
  const told = names.join('.') || Object.keys(Object(value)).join(', ');
  // Known fields that cannot change are told apart from unknown ones: `emails[type eq
  // "work"].value` gives mutability, nickName gives invalidPath. A known field with an unfit
  // value, such as active with the text perhaps, gives invalidValue below.
  const isFixed = /^(?:id|userName|emails|meta)\b/i.test(told);
  if (!error || isUnknown) throw new WrongRequest(`This service does not change ${told}.`, isFixed ? 'mutability' : 'invalidPath');
  throw new WrongRequest(`This value does not fit ${told}.`, 'invalidValue');
}

/** Names of attributes may be written in any case. */
function spelled(value: unknown): unknown {
  if (typeof value !== 'object' || value === null || Array.isArray(value)) return value;
  const known = ['name', 'givenName', 'familyName', 'active', 'externalId'];
  const asKnown = (name: string) => known.find((other) => other.toLowerCase() === name.toLowerCase()) ?? name;
  // GivenName becomes givenName at any depth of nested objects. An unknown name keeps its
  // spelling, and the strict shape then refuses it.
  return Object.fromEntries(Object.entries(value).map(([name, inner]) => [asKnown(name), spelled(inner)]));
}

/**
 * The later steps alter the table that the first one makes, so their order matters. Both added
 * columns are NOT NULL, and the comparison of externalId with itself in `list` relies on that.
 */
export const scimTables: Tables = {
  provisioned: `CREATE TABLE provisioned (id TEXT PRIMARY KEY, username ${userColumn} UNIQUE);`,
  'a provider has brought them to its team': `
    ALTER TABLE provisioned ADD company TEXT NOT NULL DEFAULT '';
    UPDATE provisioned SET company = (SELECT company FROM users WHERE users.username = provisioned.username);`,
  'providers name their members': "ALTER TABLE provisioned ADD externalId TEXT NOT NULL DEFAULT '';",
};
