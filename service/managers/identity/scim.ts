import { randomUUID } from 'node:crypto';
import type { FastifyReply, FastifyRequest } from 'fastify';
import { z } from 'zod';
import { lastName as namePart, newUsername } from '#contract/account-shapes.ts';
import { id, text } from '#contract/shapes.ts';
import { anybody, form, type Manager } from '../../base/manager.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { type Tables, userColumn } from '../../store/Database.ts';
import { Teams } from './Teams.ts';

type Member = UserRow & { id: string };

/** What a provider may change of a member. An address changes only by its mailed link. */
const changes = z.object({
  name: z.object({ givenName: namePart.optional(), familyName: namePart.optional() }).optional(),
  active: z.union([z.boolean(), z.stringbool()]).optional(),
});
const operation = z.object({ op: text, path: text.optional(), value: z.unknown().optional() });
const number = z.coerce.number().int();

const members = 'SELECT users.*, id FROM provisioned JOIN users USING (username) WHERE company = ?';
const messages = 'urn:ietf:params:scim:api:messages:2.0:';

/** The users of SCIM 2.0, by which a team's provider adds members and shuts them out. It sees only those that it has added. */
export const scimPaths: Manager['paths'] = {
  'GET /scim/v2/Users': scim({ filter: text.optional(), startIndex: number.default(1), count: number.default(100) }, (members, given) => {
    const sought = given.filter?.match(/^userName eq "(.*)"$/i)?.[1];
    if (given.filter && sought === undefined) throw new Refusal('Only userName can be filtered, by eq.', 400);
    const all = members.list(sought);
    const startIndex = Math.max(given.startIndex, 1);
    const Resources = all.slice(startIndex - 1, startIndex - 1 + Math.max(given.count, 0)).map(toResource);
    return { schemas: [`${messages}ListResponse`], totalResults: all.length, startIndex, itemsPerPage: Resources.length, Resources };
  }),
  'POST /scim/v2/Users': scim(
    { userName: newUsername, ...changes.shape },
    (members, given, reply) => {
      const member = members.change(members.add(given.userName), given);
      reply.code(201);
      return toResource(member);
    },
    (teams, team, { userName }) => teams.checkDomain(team, userName),
  ),
  'GET /scim/v2/Users/:id': scim({ id }, (members, { id }) => toResource(members.get(id))),
  'PUT /scim/v2/Users/:id': scim({ id, ...changes.shape }, (members, given) => toResource(members.change(given.id, given))),
  'PATCH /scim/v2/Users/:id': scim({ id, Operations: z.array(operation).max(100) }, (members, { id, Operations }) => {
    for (const change of Operations.map(readOperation)) members.change(id, change);
    return toResource(members.get(id));
  }),
  /** What the member made stays for the team. */
  'DELETE /scim/v2/Users/:id': scim({ id }, (members, { id }) => members.remove(id)),
};

/** A path for whoever has a team's token. */
function scim<Shapes extends z.ZodRawShape>(
  shapes: Shapes,
  work: (members: Members, given: z.output<z.ZodObject<Shapes>>, reply: FastifyReply) => object | undefined,
  check?: (teams: Teams, team: string, given: z.output<z.ZodObject<Shapes>>) => Promise<void>,
) {
  return form(
    shapes,
    anybody(async (service, given) => {
      const { request, reply } = given as { request: FastifyRequest; reply: FastifyReply };
      reply.type('application/scim+json');
      const teams = service.use(Teams);
      const findTeam = () => {
        const team = teams.findByToken(request.headers.authorization?.replace(/^Bearer /i, '') ?? '');
        if (!team) throw new Refusal('This token is not known.', 401);
        return team;
      };
      try {
        await check?.(teams, findTeam(), given);
        // The token may have been replaced in the meantime.
        const answer = () => work(new Members(service, findTeam()), given, reply);
        return request.method === 'GET' ? answer() : await service.rooms.changeRights(answer);
      } catch (error) {
        if (!(error instanceof Refusal)) throw error;
        reply.code(error.status);
        return { schemas: [`${messages}Error`], status: String(error.status), detail: error.message };
      }
    }),
  );
}

class Members {
  constructor(
    private readonly service: Service,
    private readonly team: string,
  ) {}

  list(username?: string): Member[] {
    return this.service.database.all(
      `${members} AND username = coalesce(?, username) ORDER BY createDate, id`,
      this.team,
      username ?? null,
    );
  }

  get(id: string): Member {
    const member = this.service.database.get<Member>(`${members} AND id = ?`, this.team, id);
    if (!member) throw new Refusal('There is no such user.', 404);
    return member;
  }

  /** Answers the id. A member who was removed comes back; the account of anybody else is not taken over. */
  add(username: string): string {
    const { accounts, database } = this.service;
    const former = accounts.find(username);
    const isReturning = former?.company === this.team && !former.isActive && this.list(username).length === 0;
    if (former && !isReturning) throw new Refusal('There is an account with this address already.', 409);
    if (!former) accounts.create({ username, firstName: username.replace(/@.*/, '').slice(0, 100), lastName: '' }, '', this.team);
    const id = randomUUID();
    database.run('INSERT INTO provisioned (id, username) VALUES (?, ?)', id, username);
    this.change(id, { active: true });
    return id;
  }

  change(id: string, { name, active }: z.output<typeof changes>): Member {
    const { username, firstName, lastName, isActive } = this.get(id);
    this.service.database.run(
      'UPDATE users SET firstName = ?, lastName = ?, isActive = ? WHERE username = ?',
      name?.givenName || firstName,
      name?.familyName ?? lastName,
      Number(active ?? isActive),
      username,
    );
    if (active === false) this.service.accounts.revokeCredentials(username);
    return this.get(id);
  }

  remove(id: string): undefined {
    this.change(id, { active: false });
    this.service.database.run('DELETE FROM provisioned WHERE id = ?', id);
  }
}

/** What an account does not have is passed over. */
function readOperation({ op, path, value }: z.output<typeof operation>): z.output<typeof changes> {
  if (op.toLowerCase() === 'remove') return {};
  const nested = path?.split('.').reduceRight((inner, name) => ({ [name]: inner }), value) ?? value;
  const { data } = changes.safeParse(nested);
  if (!data) throw new Refusal('This value does not fit its attribute.', 400);
  return data;
}

const toResource = ({ id, username, firstName, lastName, isActive, createDate }: Member) => ({
  schemas: ['urn:ietf:params:scim:schemas:core:2.0:User'],
  id,
  userName: username,
  name: { givenName: firstName, familyName: lastName },
  emails: [{ value: username, primary: true }],
  active: isActive === 1,
  meta: { resourceType: 'User', created: new Date(createDate).toISOString() },
});

export const scimTables: Tables = {
  provisioned: `CREATE TABLE provisioned (id TEXT PRIMARY KEY, username ${userColumn} UNIQUE);`,
};
