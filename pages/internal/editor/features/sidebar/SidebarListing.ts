import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { parseStored, readStoredText, writeStoredText } from '#common/utils/storage.ts';
import { mostRecents, type Role } from '#contract/records/ProjectRecord.ts';
import { matchesSearch } from '#contract/search.ts';
import { isListed, type SlimProject, type SlimSpace } from './records.ts';

/** The groups that are always fetched and cached, folded or not: their rows also stand in their home groups. */
export const ALWAYS_LOADED = ['recents', 'favorites'];

const expandVersion = 1;
const titles: Record<string, string> = { recents: 'Recents', favorites: 'Favorites', private: 'Private boards', default: 'Default space' };

/** A place where a project can be made, or be moved to. */
export interface ProjectPlace {
  gid: string;
  title: string;
  /** Empty while the private workspace is still to be made. */
  spaceid: string;
  company: string;
}

export interface GroupView {
  gid: string;
  title: string;
  expanded: boolean;
  items: SlimProject[];
  loading: boolean;
}

export type RowContext = ReturnType<SidebarListing['rowContext']>;

/** The groups of the sidebar with their rows, as the next page paints them before the service has answered. */
export class SidebarListing {
  state = {
    /** The items by their group, once it is loaded. */
    items: {} as Record<string, SlimProject[] | undefined>,
    expanded: { recents: true, favorites: true } as Record<string, boolean | undefined>,
    expandVersion,
    /** The ids of the recent projects, the last opened first. Their rows keep their places instead. */
    opened: [] as string[],
    spaces: [] as SlimSpace[],
    privateId: '',
    scroll: 0,
    /** What "Collapse all spaces" has folded. */
    collapsedSpaces: [] as string[],
    /** Empty while there is no such group. */
    trashTitle: '',
    /** Null until they have come. */
    automations: null as { id: string; name: string }[] | null,
  };

  private readonly user = QZ_UserSession.getUser();
  private readonly cacheKey = QZ_UserSession.ownKey('qzWorkspaceSidebar');
  private written = '';

  readCache(): void {
    this.written = readStoredText(this.cacheKey);
    const cached = parseStored<Partial<SidebarListing['state']>>(this.written);
    try {
      const state = { ...this.state, ...cached };
      if (state.expandVersion !== expandVersion) state.expanded = { ...state.expanded, recents: true };
      const items = Object.entries(state.items).map(([gid, rows]) => [gid, rows?.filter(isListed) ?? []]);
      this.state = { ...state, expandVersion, items: Object.fromEntries(items), spaces: [...state.spaces], opened: [...state.opened] };
    } catch {
      // What is no cache of ours is ignored as a whole.
    }
  }

  writeCache(): void {
    const kept = Object.entries(this.state.items).filter(([gid]) => this.state.expanded[gid] || ALWAYS_LOADED.includes(gid));
    const text = JSON.stringify({ ...this.state, items: Object.fromEntries(kept) });
    if (text !== this.written) writeStoredText(this.cacheKey, text);
    this.written = text;
  }

  get spaceGroups(): string[] {
    return this.state.spaces.map(({ id }) => `space:${id}`);
  }

  /** The groups in which projects lie. */
  get homeGroups(): string[] {
    return ['private', ...this.spaceGroups, 'default'];
  }

  /** Null for a workspace that is not in the list. */
  homeGroupOf(spaceId: string | null | undefined): string | null {
    if (!spaceId || spaceId === 'default') return 'default';
    if (spaceId === this.state.privateId) return 'private';
    return this.spaceOf(`space:${spaceId}`) && `space:${spaceId}`;
  }

  spaceOf(gid: string): SlimSpace | null {
    const { privateId: id, spaces } = this.state;
    if (gid !== 'private') return spaces.find((space) => `space:${space.id}` === gid) ?? null;
    const { company, username: creator } = this.user;
    const unknown = { sort: 0, boards: 0, members: 0, created: 0, updated: 0 };
    return id ? { id, title: 'Private boards', role: '', company, creator, share: false, canCreate: true, ...unknown } : null;
  }

  titleOf(gid: string): string {
    return titles[gid] ?? this.spaceOf(gid)?.title ?? '';
  }

  /** A project has a row in its home group, and perhaps in the recents and the favourites. */
  copiesOf(id: string): SlimProject[] {
    return Object.values(this.state.items).flatMap((rows) => rows?.filter((row) => row.id === id) ?? []);
  }

  /**
   * The last opened first. A project that has a place keeps it, and others come in between: a new one first, one that fills the list up
   * last.
   */
  takeRecents(rows: SlimProject[]): void {
    const { items } = this.state;
    const shown = items.recents?.flatMap(({ id }) => rows.find((row) => row.id === id) ?? []) ?? [];
    for (const [index, row] of rows.entries()) if (!shown.includes(row)) shown.splice(index, 0, row);
    items.recents = shown;
    this.state.opened = rows.map(({ id }) => id);
  }

  /** Puts a project that is about to open among the recent ones, and in its group, which unfolds. Returns that group. */
  noteOpened(project: SlimProject): string {
    const { items, expanded, opened } = this.state;
    const isOther = ({ id }: SlimProject) => id !== project.id;
    const recents = items.recents?.filter(isOther).sort((one, other) => opened.indexOf(one.id) - opened.indexOf(other.id));
    if (recents) this.takeRecents([project, ...recents].slice(0, mostRecents));
    const home = this.homeGroupOf(project.spaceId);
    if (!home) return 'recents';
    expanded[home] = true;
    // One that was just made comes first there, too.
    const rows = items[home];
    if (rows?.every(isOther)) items[home] = [project, ...rows];
    return home;
  }

  /** Private boards first. */
  createTargets(): ProjectPlace[] {
    const spaces = this.state.spaces.filter(({ canCreate }) => canCreate);
    return [
      { gid: 'private', title: 'Private boards', spaceid: this.state.privateId, company: this.user.company },
      ...spaces.map(({ id, title, company }) => ({ gid: `space:${id}`, title, spaceid: id, company })),
    ];
  }

  /** Only the company that owns a project gives it to another. */
  moveTargets({ gid, project }: RowContext): ProjectPlace[] {
    const isOwn = project.company === this.user.company;
    return this.createTargets().filter((target) => target.gid !== gid && (isOwn || target.company === project.company));
  }

  /** What the user may do with a row. The service checks it again. */
  rowContext(standsIn: string, project: SlimProject) {
    const fromList = ALWAYS_LOADED.includes(standsIn);
    const gid = fromList ? this.homeGroupOf(project.spaceId) : standsIn;
    const space = gid ? this.spaceOf(gid) : null;
    // Those whom a team's provider signs in are of one company: that says nothing of whose project it is.
    const role: Role | null = gid === 'default' ? project.permissionType || 'Owner' : space && (space.role || 'Owner');
    const isAdmin = role === 'Owner' || role === 'Admin';
    const canEdit = isAdmin || role === 'Editor';
    return {
      gid,
      project,
      space,
      isAdmin,
      canEdit,
      isFavorite: this.state.items.favorites?.some(({ id }) => id === project.id) ?? false,
      /** The service takes no new title or icon for a locked project. */
      canRename: canEdit && !project.readonly,
      canMove: gid === 'default' ? role === 'Owner' : isAdmin,
      canSort: !fromList && space !== null && canEdit,
      canLeave: gid === 'default' && role !== 'Owner',
    };
  }

  /** `query` is trimmed and in lower case. Null for a group that a search leaves out. */
  groupContext(gid: string, query: string): GroupView | null {
    const title = this.titleOf(gid);
    const loaded = this.state.items[gid];
    if (!query) {
      const expanded = this.state.expanded[gid] ?? false;
      return { gid, title, expanded, items: expanded ? (loaded ?? []) : [], loading: expanded && !loaded };
    }
    const items = matchingRows(title, loaded ?? [], query);
    return items.length > 0 || matchesSearch(title, query) ? { gid, title, expanded: items.length > 0, items, loading: false } : null;
  }
}

/** A group whose own title matches keeps all its rows. */
export const matchingRows = <Row extends { title: string }>(title: string, rows: Row[], query: string): Row[] =>
  matchesSearch(title, query) ? rows : rows.filter((row) => matchesSearch(row.title, query));
