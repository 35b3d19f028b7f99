import { readableCompName } from '#editor/components/base/converting.ts';
import { readDrafts, SkillsController } from '#editor/features/skills/SkillsController.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import type { DraftWish, OtherTab, SkillDraft, SkillHost } from '#subjects/skills/SkillHost.ts';
import { _downloadSkillAsZip } from '#subjects/skills/save-skill.ts';
import { loadOutputTypes, outputTypesFor, type Skill } from '#subjects/skills/skill.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** Skills on a board: each component's prompt takes one of its own. */
export class BoardSkills extends SkillsController<BoardController> {
  /** The brand kits for what the library is open for. */
  private kits: OtherTab | undefined;

  override async openSkills(options?: { opensChat?: boolean }): Promise<void> {
    const kits = await this.editor.use('brandKitController');
    this.kits = kits?.tabFor(kits.chat);
    await super.openSkills(options);
  }

  /** Lets the user pick a skill for what such a component shows. Where nothing is known of it, all are listed. */
  override async openSkillsForQuickPrompt(component: QZ_Component): Promise<Skill | undefined> {
    const { NAME } = component;
    const kits = await this.editor.use('brandKitController');
    this.kits = kits?.tabFor(kits.promptOf(component));
    const outputTypes = outputTypesFor(NAME, await loadOutputTypes());
    return this.pick(outputTypes.length > 0 ? { label: readableCompName(NAME), outputTypes } : undefined);
  }

  /** Lets the user pick a skill, with a tab of brand kits beside them if one is given. */
  override openSkillsForIntake(kits?: OtherTab): Promise<Skill | undefined> {
    this.kits = kits;
    return this.pick();
  }

  protected override async writeDrafts({ prompt, outputType, isRandom }: DraftWish, signal: AbortSignal): Promise<readonly SkillDraft[]> {
    const { rtc } = qz_main;
    if (!rtc) throw new Error('Skill generation is not available here');
    const { data = {} } = await rtc.generateIdeaSkill(prompt, outputType, isRandom, signal).catch((error: Error) => {
      // Only the user's own agent may fail without a reason.
      throw error.message ? error : new Error('The local agent did not return a skill.');
    });
    if (isRandom) return readDrafts(data.generatedideaskills, 'Could not come up with skills. Try again.');
    return readDrafts(data.generatedideaskill, 'Could not generate that skill. Try rewording it.');
  }

  override get host(): SkillHost {
    return {
      ...super.host,
      tabCookie: 'qzIdeaSkillsTab',
      iconMark: 'recipeicon',
      usualOutput: 'anything',
      hasReadSkills: false,
      recentSkills: undefined,
      applied: undefined,
      deleted: undefined,
      saveFolder: _downloadSkillAsZip,
      otherTab: this.kits,
    };
  }
}
