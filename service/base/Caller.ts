import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { ProjectRecord, Role } from '#contract/records/ProjectRecord.ts';
import { editorPermissions, type Permission, reviewerPermissions } from '#contract/records/SharingRecord.ts';
import type { Credentials } from '#contract/records/UserRecord.ts';
import { Refusal } from '../Refusal.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { reachesRole } from '../store/members.ts';

export interface Reach {
  /** What lies in the trash can only be read, but for the calls that restore or delete it. */
  evenInTrash?: boolean;
  /** Neither for an Editor from whom this is withheld, nor for a Reviewer who is not allowed it. */
  needs?: Permission;
}

/** The right to take a project, or a part of it, somewhere else. */
export const needsExportRight = { needs: 'canExportData' } as const satisfies Reach;

/** The signed-in user of one call, and the only way to the projects and workspaces that this user may use. */
export class Caller {
  constructor(
    readonly service: Service,
    readonly user: UserRow,
    /** What this sign-in has proved itself with. */
    readonly credentials: Credentials,
  ) {}

  /** Undefined unless the value is a credential that holds. */
  static find(service: Service, value: unknown): Caller | undefined {
    const { username, password } = (value ?? {}) as Partial<Credentials>;
    if (typeof username !== 'string' || typeof password !== 'string') return undefined;
    const user = service.accounts.check({ username, password });
    return user && new Caller(service, user, { username, password });
  }

  /** Whether this is the user's address, or was it when a window of this sign-in opened. */
  isCalled(name: string): boolean {
    return name === this.user.username || this.service.accounts.check({ ...this.credentials, username: name }) !== undefined;
  }

  /** The project, when the user has at least this role in it. */
  project(id: string, role: Role = 'Reviewer', reach: Reach = {}): ProjectRecord {
    const project = allow(this.service.projects.find(this.user, id), role, 'project');
    if (changes(role, reach) && this.service.projects.isInTrash(project)) throw new Refusal('This project is in the trash.');
    // The administrators of a locked project can still share, move, trash and unlock it.
    if (role === 'Editor' && project.readonly) throw new Refusal('This project is locked.');
    if (reach.needs && project.sharePerm?.[reach.needs] === false)
      throw new Refusal(`You may not ${{ ...editorPermissions, ...reviewerPermissions }[reach.needs].toLowerCase()} in this project.`);
    return project;
  }

  space(id: string, role: Role = 'Reviewer', reach: Reach = {}): AtelionRecord {
    const space = allow(this.service.spaces.find(this.user, id), role, 'workspace');
    if (changes(role, reach) && space.isdeleted) throw new Refusal('This workspace is in the trash.');
    if (space.privateSpace && reachesRole(role, 'Admin')) throw new Refusal('Private boards stay yours alone, as they are.');
    return space;
  }

  /** The workspace for a new item: one in which the user edits, or none for "default". */
  place(id: string | null | undefined): AtelionRecord | undefined {
    return id && id !== 'default' ? this.space(id, 'Editor') : undefined;
  }
}

function allow<Item extends { permissionType: Role }>(item: Item | undefined, needed: Role, kind: string): Item {
  if (!item) throw new Refusal(`You have no access to this ${kind}.`);
  if (!reachesRole(item.permissionType, needed)) throw new Refusal(`Your role in this ${kind} does not allow this.`);
  return item;
}

const changes = (role: Role, { evenInTrash }: Reach) => role !== 'Reviewer' && !evenInTrash;
