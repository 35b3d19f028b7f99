import type { Box } from '#common/utils/geometry.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { ArtifactView } from '../ArtifactView.ts';

/** The tile whose application asks, or whatever else shows one over the board. */
export interface BoardOwner extends Readonly<Box> {
  readonly editor: EditorController;
  readonly onPage: QZ_Page | null;
  /** The title. */
  readonly text: string;
  readonly isReadonly: boolean;
  readonly embedLoaded: boolean;
  readonly view: Pick<ArtifactView, 'isOpen' | 'tellOfBoard'>;
  /** JSON texts: what the application may see of the board, and what its users allow it. */
  readonly artifactLinks: string;
  readonly artifactGrants: string;
  /** Names the version that runs, where others can write what is allowed. Then only what the user has allowed in this browser counts. */
  readonly application?: string;
  /** Keeps a new one of these, as no step of the drawing: an undo must not bring back what was taken away. */
  keepForBoard(name: 'artifactLinks' | 'artifactGrants', text: string): void;
}
