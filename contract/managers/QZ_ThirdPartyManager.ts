import { z } from 'zod';
import { type OutsideListing, outsideTools } from '../records/OutsideItem.ts';
import type { ProjectRecord } from '../records/ProjectRecord.ts';
import { type Calls, call, id, jsonOf, projectId, spaceId, text, user } from '../shapes.ts';

const tool = z.enum(outsideTools);
const json = jsonOf(z.unknown()).max(50_000);

/**
 * Each user has a configuration of their own for each tool and workspace. Its tokens never leave the service:
 * a page reads a stand-in for each, which it may hand back in the token's place.
 */
export const QZ_ThirdPartyManager = {
  /** Answers JSON text: `status`, and with "success" `configId` and the configuration as `message`. */
  getConfigurationData: call({ tool }, { spaceId }, { user }, { options: json }).answers<string>(),
  /** Tries the tokens first. Answers JSON text: `status`, and unless it is "success" the reason as `message`. */
  putConfigurationData: call({ configId: id }, { tool }, { spaceId }, { data: json }, { user }).answers<string>(),
  /** `source` is a team, a workspace or a token's stand-in, as the tool has them; `type` chooses among its kinds of items. */
  listItems: call({ user }, { spaceId }, { tool }, { source: text }, { type: text }).answers<OutsideListing>(),
  /** Takes the `options` of listed items, and keeps long ones without their longest fields. What the workspace has already is left out. */
  importItems: call({ user }, { spaceId }, { tool }, { items: z.array(json).max(1000) }).answers<ProjectRecord[]>(),
  /** Asks the tool for the item's present name and picture. Null for anybody but its creator, and when the tool does not tell. */
  refreshItem: call({ user }, { projectId }).answers<ProjectRecord | null>(),
};
export type QZ_ThirdPartyManager = Calls<typeof QZ_ThirdPartyManager>;
