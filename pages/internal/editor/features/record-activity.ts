import type { ActivityController } from './activity/ActivityController.ts';

/** Puts what the user has done into the project's activity, in an editor that keeps one. The deed never waits for it, nor fails with it. */
export function addActivity(...entry: Parameters<ActivityController['addActivity']>): void {
  const recorded = qz_main.editorController?.use('activityController').then((activity) => activity?.addActivity(...entry));
  recorded?.catch(reportError);
}
