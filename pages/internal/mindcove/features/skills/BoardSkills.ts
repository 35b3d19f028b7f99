import { readableCompName } from '../../../editor/components/base/converting.ts';
import { SkillsController } from '../../../editor/features/skills/SkillsController.ts';
import type { QZ_Component } from '../../../editor/model/QZ_Component.ts';
import type { SkillHost } from '../../../subjects/skills/SkillHost.ts';
import { _downloadSkillAsZip } from '../../../subjects/skills/save-skill.ts';
import { loadOutputTypes, outputTypesFor, type Skill } from '../../../subjects/skills/skill.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** Skills on a board: each component's prompt takes one of its own. */
export class BoardSkills extends SkillsController<BoardController> {
  /** Lets the user pick a skill for what such a component shows. Where nothing is known of it, all are listed. */
  override async openSkillsForQuickPrompt({ NAME }: QZ_Component): Promise<Skill | undefined> {
    const outputTypes = outputTypesFor(NAME, await loadOutputTypes());
    return this.pick(outputTypes.length > 0 ? { label: readableCompName(NAME), outputTypes } : undefined);
  }

  override get host(): SkillHost {
    return {
      ...super.host,
      ...{ tabCookie: 'qzIdeaSkillsTab', iconMark: 'recipeicon', usualOutput: 'anything', hasReadSkills: false },
      ...{ recentSkills: [], applied: undefined, deleted: undefined, saveFolder: _downloadSkillAsZip },
    };
  }
}
