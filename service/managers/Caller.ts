/*
 * Turns the unknown credential of a call into a user, and then hands out projects and workspaces
 * by that user's role. A call first passes check, which alone can build a Caller; project and
 * space then look an item up for this user and pass it through one shared test of the role.
 * Whatever fails throws a Refusal, so code that holds an item needs no further test for the role
 * it asked for.
 */
import type { AtelionRecord } from '../../contract/records/AtelionRecord.ts';
import type { ProjectRecord, Role } from '../../contract/records/ProjectRecord.ts';
import type { Credentials } from '../../contract/records/UserRecord.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { reaches } from '../store/members.ts';

/** The signed-in user of one call, and the only way to the projects and workspaces that this user may use. */
export class Caller {
  private constructor(
    readonly service: Service,
    readonly user: UserRow,
  ) {}

  static check(service: Service, value: unknown): Caller {
    const user = isCredentials(value) && service.accounts.check(value);
    if (!user) throw new Refusal('Please sign in again.');
    return new Caller(service, user);
  }

  /** The project, when the user has at least this role in it. */
  project(id: string, role: Role = 'Reviewer'): ProjectRecord {
    // An item that is not found for this user gets the same refusal whether it does not exist or
    // belongs to others.
    return this.#allow(this.service.projects.find(this.user, id), role, 'project');
  }

  space(id: string, role: Role = 'Reviewer'): AtelionRecord {
    return this.#allow(this.service.spaces.find(this.user, id), role, 'workspace');
  }

  #allow<Item extends { permissionType: Role }>(item: Item | undefined, needed: Role, kind: string): Item {
    if (!item) throw new Refusal(`You have no access to this ${kind}.`);
    if (!reaches(item.permissionType, needed)) throw new Refusal(`Your role in this ${kind} does not allow this.`);
    return item;
  }
}

/**
 * A credential may be anything, even null, so both fields must prove to be strings before the
 * accounts see them.
 */
const isCredentials = (value: unknown): value is Credentials => {
  const { username, password } = (value ?? {}) as Partial<Credentials>;
  return typeof username === 'string' && typeof password === 'string';
};
