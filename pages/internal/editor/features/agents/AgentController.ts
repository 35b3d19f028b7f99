import type { QueryAnswer, RoomQuery } from '#contract/rooms/queries.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Envelope } from '../../generating/AIToolsController.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import { type Looks, looksOf } from '../../generating/looks.ts';
import { obstacleIn } from '../../generating/obstacle.ts';

/** The answer to the main process about a drawing. A sentence is for the agent, which tells the user. */
export type DrawingReply = { readonly cids: readonly string[]; readonly looks?: Looks } | { readonly problem: string };

/** Puts what another program has drawn onto the open page. */
export class AgentController {
  constructor(private readonly editor: EditorController) {}

  /** The same as the assistant hears of the page. */
  async search(search: RoomQuery): Promise<QueryAnswer> {
    const { queries } = await import('../../generating/queries.ts');
    return queries.boardsearch(this.editor, search);
  }

  /** Answers once all is in its place. `isOnline` says that it needs the service. */
  async draw(gdata: Envelope, isOnline = false): Promise<DrawingReply> {
    const problem = isOnline && qz_main.FILEMODE ? 'This needs other people, and the user has a local file open.' : obstacleIn(this.editor);
    if (problem) return { problem };
    try {
      const components = await (await loadAITools(this.editor)).showResults(gdata);
      if (components.length === 0) return { problem: 'There was nothing to draw in this.' };
      const looks = await looksOf(components);
      return { cids: components.map(({ cid }) => cid), ...(looks && { looks }) };
    } catch (error) {
      console.error(error);
      return { problem: error instanceof Error ? error.message : String(error) };
    }
  }
}

declare global {
  interface QZ_Main {
    agentController?: AgentController;
  }
}
