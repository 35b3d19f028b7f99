import { jsonObject } from '#common/records/json.ts';
import { QZ_Atelion } from '#common/records/QZ_Atelion.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import type { AtelionRecord } from '#contract/records/AtelionRecord.ts';
import type { ProjectRecord, Role } from '#contract/records/ProjectRecord.ts';

const copied = [
  'id',
  'title',
  'projectType',
  'drawingType',
  'category',
  'company',
  'readonly',
  'share',
  'publicURL',
  'permissionType',
  'powerupId',
  'creator',
] as const;

/** A project as its row needs it. Its times are milliseconds. */
export interface SlimProject extends Pick<ProjectRecord, (typeof copied)[number]> {
  icon: string;
  spaceId: string | null;
  urlview: string | null;
  created: number;
  updated: number;
}

export interface SlimSpace {
  id: string;
  title: string;
  /** Empty for the owner. */
  role: Exclude<Role, 'Owner'> | '';
  company: string;
  share: boolean;
  sort: number;
  canCreate: boolean;
  boards: number;
  /** Besides its owner. */
  members: number;
  creator: string;
  created: number;
  updated: number;
}

type Needed = (typeof copied)[number] | 'options' | 'spaceId' | 'urlview' | 'createDate' | 'updateDate';

export function slimProject(project: Pick<ProjectRecord, Needed>): SlimProject {
  const { icon } = jsonObject(project.options);
  return {
    ...(Object.fromEntries(copied.map((name) => [name, project[name]])) as Pick<ProjectRecord, (typeof copied)[number]>),
    icon: typeof icon === 'string' ? icon : '',
    spaceId: project.spaceId || null,
    urlview: project.urlview || null,
    created: Number(project.createDate),
    updated: Number(project.updateDate),
  };
}

export function slimSpace(space: AtelionRecord): SlimSpace {
  const {
    id,
    title,
    permissionType: role,
    clientid: company,
    share,
    sort = 0,
    projectsCount: boards = 0,
    membersCount = 0,
    creator,
  } = space;
  return {
    id,
    title,
    role: role === 'Owner' ? '' : role,
    company,
    share,
    sort,
    canCreate: role !== 'Reviewer',
    creator,
    boards,
    members: Math.max(membersCount - 1, 0),
    created: Number(space.createDate),
    updated: Number(space.updateDate),
  };
}

/** A row of the sidebar as the operations on workspaces take it. */
export function asProject({ icon: _, created, updated, spaceId, urlview, ...fields }: SlimProject): QZ_Project {
  const dates = { createDate: new Date(created), updateDate: new Date(updated) };
  return Object.assign(new QZ_Project(), fields, dates, { spaceId: spaceId ?? 'default', urlview: urlview ?? '' });
}

export const asSpace = ({ id, title, role, company, share, creator }: SlimSpace): QZ_Atelion =>
  Object.assign(new QZ_Atelion(), { id, title, share, creator, clientid: company, permissionType: role || 'Owner' });

/** A pinned page is no row of its own. */
export const isListed = ({ projectType }: { projectType: string }): boolean => projectType !== 'pinpage';
