import type { Role } from '#contract/records/ProjectRecord.ts';
import type { QZ_Atelion } from './records/QZ_Atelion.ts';
import type { QZ_Project } from './records/QZ_Project.ts';

declare global {
  /**
   * The one main object of a page. Each controller adds its member in its own file, beside its class:
   * required when the boot of its window sets it, optional when it arrives later.
   */
  interface QZ_Main {
    /** The window shows a public view, in which nothing may be changed. */
    PUBLIC?: boolean;
    /** The page runs inside another product. */
    INTEGRATION?: boolean;
    /** Which one: "jira", "confluence", "chromeExtension", "vscode". */
    INTEGRATION_TYPE?: string;
    /** The one-time key that the next companion application opens with. */
    PUBLICID?: string;
    /** The signed-in user's role in the open project. */
    PERMISSION?: Role;
    /** A file of this machine is open; it has no share link. */
    FILEMODE?: boolean;
    /** The window is the whiteboard. */
    IDEAMODE?: boolean;
    /** The window is never seen: it makes pictures of pages. */
    RENDER?: boolean;
    editorController?: QZ_EditorController;
    atelionController?: QZ_AtelionController;
    /** The editor's window stands in for the dashboard, and goes from board to board. */
    WORKSPACE_WINDOW?: boolean;
    /** The open board lies in the user's private workspace. */
    PRIVATEONLY?: boolean;
  }

  /** What common code reads of an editor window. The controller's file merges its class: `interface QZ_EditorController extends EditorController {}`. */
  interface QZ_EditorController {
    readonly projectObj: QZ_Project | null;
  }

  /** What common code reads of the workspace dashboard; its controller merges its class in the same way. */
  interface QZ_AtelionController {
    readonly openSpace?: { id: string } | null;
    listPublicProjects?(): void;
    /** The open workspace. */
    selectedAtelion: QZ_Atelion | null;
    atelionViewMode: 'grid' | 'list';
  }

  var qz_main: QZ_Main;

  /** The build for an App Store, which has no service and brings its libraries along. */
  var QZ_ISMAS: boolean | undefined;
  /** The variant of that build for a second store. */
  var QZ_ISWAS: boolean | undefined;
  /** The one editor of such a build: "flow", "designer" or "mindcove"; anything else is the wireframing one. */
  var QZ_MODE: string | undefined;
}
