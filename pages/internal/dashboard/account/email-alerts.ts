/*
 * Draws the Notifications tab, with one switch for each application in `alertApplications`. Each
 * switch starts from the user's own flags. A flip goes through `emailNotificationHandler`, which
 * changes the record in memory first, then tells the service, and keeps the user once the service
 * has agreed.
 */
import { html } from 'lit';
import { QZ_AccountManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { switchBox } from '#common/widgets/fields/choices.ts';
import { alertApplications } from '#contract/records/UserRecord.ts';
import type { AccountController, AccountTab } from './AccountController.ts';
import { section } from './parts.ts';

const labels = { lattico: 'Comments on wireframes', mindcove: 'Comments on boards' };

export const emailAlertsTab: AccountTab = {
  title: 'Notifications',
  icon: 'bell',
  open: (account) => () => {
    const { flag } = account.user.emailAlert;
    // An application without a stored flag counts as off. Every entry needs a text in `labels`.
    const switches = alertApplications.map(
      (app) =>
        html`<div class="qzEditProfileEmailChk" data-qzapp=${app}>
          ${switchBox(labels[app], { value: flag[app] ?? false, write: (isOn) => void emailNotificationHandler(account, app, isOn) })}
        </div>`,
    );
    return section('E-mail alerts', `They go to ${account.user.username}.`, switches);
  },
};

/** A switch that the service has not taken goes back. */
async function emailNotificationHandler(account: AccountController, app: (typeof alertApplications)[number], isOn: boolean): Promise<void> {
  const { user } = account;
  user.emailAlert.flag[app] = isOn;
  try {
    await QZ_AccountManager.updateCommentAlert(user, isOn, app);
  } catch (error) {
    // With two states, the opposite of the refused value is the former one: a failed switch to
    // true is set back to false, and the redraw shows it.
    user.emailAlert.flag[app] = !isOn;
    account.redraw();
    return tellProblem(error);
  }
  await account.keepUser();
}
