import type { PackItem, SavedComponentRecord } from '../records/SavedComponentRecord.ts';
import type { Credentials } from '../records/UserRecord.ts';

/** The components that projects keep. */
export interface QZ_PackManager {
  /** The newest first. */
  listComponents(user: Credentials, projectId: string): Promise<SavedComponentRecord[]>;
  /** Adds one, or replaces the one with its id. */
  saveComponent(user: Credentials, projectId: string, component: SavedComponentRecord): Promise<void>;
  /** The pack of a project's own components has the project's id and company. */
  deleteComponent(user: Credentials, item: PackItem, packId: string, clientid: string): Promise<void>;
}
