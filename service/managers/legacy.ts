/*
 * Answers four calls with fixed outcomes: two throw a Refusal with a sentence to show, and two
 * return a value, 'fail' for the HTML5 export and null for the action object. No handler reads its
 * arguments or stores anything. The guards signedIn and inProject still wrap them, the latter with
 * the role it asks for.
 */
import { QZ_Authentication } from '#contract/managers/QZ_Authentication.ts';
import { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { QZ_ProjectManagerFlash } from '#contract/managers/QZ_ProjectManagerFlash.ts';
import { answer, inProject, type Manager, signedIn } from '../base/manager.ts';
import { Refusal } from '../Refusal.ts';

/** What only the cloud service has, Flash projects, stored actions and the older web applications, is refused here. */
export default {
  calls: {
    QZ_Authentication: answer(QZ_Authentication, {
      addSecureKeyHashSwitchApp: signedIn(() => {
        throw new Refusal('This service cannot sign you in to other applications.');
      }),
    }),
    QZ_ProjectManager: answer(QZ_ProjectManager, {
      exportFlashAsHTML5: inProject('Reviewer', () => 'fail'),
      getGPTActionObj: inProject('Editor', () => null),
    }),
    QZ_ProjectManagerFlash: answer(QZ_ProjectManagerFlash, {
      duplicateSharedProject: inProject('Reviewer', () => {
        throw new Refusal('This is no Flash project.');
      }),
    }),
  },
} satisfies Manager;
