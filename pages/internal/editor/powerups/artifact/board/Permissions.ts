import { allowedHere, allowHere } from '#common/kept/allowed.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { confirm } from '#common/widgets/questions.ts';
import { cutText } from '#contract/cut-text.ts';
import type { Grant } from '#contract/powerups/artifact/board-calls.ts';
import { grantKey, grantsOf, QZ_ARTIFACT_GRANTS, readGrants } from '#contract/powerups/artifact/grants.ts';
import { taskQueue } from '#contract/task-queue.ts';
import { getCurrentUserId } from '#editor/components/workshop/base/people.ts';
import type { QZ_ArtifactBoard } from './ArtifactBoard.ts';

/** Asks one question at a time in this window, whichever application it is for. */
const inTurn = taskQueue();

const mostKept = 200;

/** What the user lets an application do. */
export class Permissions {
  /** What the user would not allow when they were last asked. */
  private readonly refused = new Set<Grant>();

  constructor(private readonly board: QZ_ArtifactBoard) {}

  /** Asks the user unless they have answered. After a "Not now" only a press in the application leads to another question. */
  async ensureGrant(name: Grant, gesture: boolean): Promise<boolean> {
    if (this.given.includes(name)) return true;
    if (!this.board.canWrite || (this.refused.has(name) && !gesture)) return false;
    const { visit } = this.board;
    return inTurn(() => this.ask(name, visit));
  }

  /** What the user has allowed. */
  get given(): readonly Grant[] {
    const { artifactGrants, application } = this.board.comp;
    const user = getCurrentUserId() ?? '';
    const stored = grantsOf(readGrants(artifactGrants), user);
    if (application === undefined) return stored;
    const here = allowedHere<readonly Grant[]>('qz_artifact_grants', application);
    return stored.filter((name) => here?.includes(name));
  }

  /** The user has had the application changed: what they have allowed it goes on. */
  keepHere(names: readonly Grant[]): void {
    const { application } = this.board.comp;
    if (application !== undefined) allowHere('qz_artifact_grants', application, names, mostKept);
  }

  withdraw(name: Grant): void {
    this.keepHere(this.given.filter((each) => each !== name));
    const { [grantKey(name, getCurrentUserId() ?? '')]: _gone, ...left } = readGrants(this.board.comp.artifactGrants);
    if (this.board.canWrite) this.board.keep('artifactGrants', left);
  }

  private async ask(name: Grant, visit: number): Promise<boolean> {
    const { board } = this;
    // An earlier question may have been the same, or the application may have gone meanwhile.
    if (this.given.includes(name)) return true;
    if (!board.canWrite || !board.comp.view.isOpen || board.visit !== visit) return false;
    const title = cutText(plainWords(board.comp.text), 80) || 'This artifact';
    const detail = `${title} wants to ${QZ_ARTIFACT_GRANTS[name]}. You can turn this off later in the artifact menu.`;
    const isAllowed = await confirm(title, { detail, action: 'Allow', refusal: 'Not now', isUnasked: true }).catch(() => false);
    // Another application may stand there now, of which the question did not speak.
    if (board.visit !== visit) return false;
    if (isAllowed && board.canWrite) {
      this.refused.delete(name);
      const user = getCurrentUserId() ?? '';
      const grants = { ...readGrants(board.comp.artifactGrants), [grantKey(name, user)]: { by: user, at: Date.now() } };
      this.keepHere([...this.given, name]);
      board.keep('artifactGrants', grants);
    } else this.refused.add(name);
    return isAllowed && board.canWrite;
  }
}
