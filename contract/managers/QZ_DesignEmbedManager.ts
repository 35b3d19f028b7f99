/*
 * Declares the calls for embedded pages that are kept as projects: `create` takes the embed and
 * answers a project record, and later calls name it by project id. Place and status share their
 * shapes with design files.
 */
import { z } from 'zod';
import type { DesignEmbedRecord } from '../records/DesignFileRecord.ts';
import type { ProjectRecord } from '../records/ProjectRecord.ts';
import { type Calls, call, company, id, projectId, spaceId, text, user } from '../shapes.ts';
import { place, status } from './QZ_DesignFileManager.ts';

/**
 * `origurl` may be empty, which `z.url` alone would refuse; otherwise it must be http or https.
 */
const embed = z.object({
  title: text,
  embedCode: z.string().min(1).max(100_000, 'The embed code is too long.'),
  embedType: id,
  icon: z.string().max(64),
  origurl: z.union([z.literal(''), z.url({ protocol: /^https?$/ }).max(8000)]),
});

/**
 * `suggest` trims before it measures, so a name of three spaces becomes empty and fails `min(1)`.
 */
export const QZ_DesignEmbedManager = {
  create: call({ user }, { spaceId }, { embed }).answers<ProjectRecord>(),
  getDesignEmbed: call({ user }, { projectId }).answers<DesignEmbedRecord>(),
  updateStatus: call({ user }, { place }, { embed: z.object({ id: projectId, status }) }).answers<'success'>(),
  /** The card takes the picture that the embedded page offers of itself, or none. */
  updateThumbnail: call({ user }, { place }, { projectId }, { company }).answers<'success'>(),
  /** A service that the list should have. */
  suggest: call({ user }, { name: z.string().trim().min(1).max(200) }).answers(),
  deleteProject: call({ user }, { company }, { projectId }, { place }).answers<boolean>(),
};
export type QZ_DesignEmbedManager = Calls<typeof QZ_DesignEmbedManager>;
