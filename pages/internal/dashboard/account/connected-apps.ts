import { html, type TemplateResult } from 'lit';
import type { ConnectedApp } from '../../../../contract/records/ProviderRecord.ts';
import { icon } from '../../common/icons.ts';
import { QZ_DerezManager } from '../../common/managers.ts';
import { dayText } from '../../common/records/dates.ts';
import { emptyState } from '../../common/widgets/empty-state.ts';
import { skeleton } from '../../common/widgets/progress.ts';
import type { AccountTab } from './AccountController.ts';

export const connectedAppsTab: AccountTab = {
  title: 'Connected apps',
  icon: 'link',
  open(account) {
    let content = skeleton();
    void QZ_DerezManager.listConnectedApps(account.user)
      .then(list, () => html`<p class="qz-quiet" role="alert">Could not load your authorized apps. Close settings and try again.</p>`)
      .then((loaded) => {
        content = loaded;
        account.redraw();
      });
    return () => content;
  },
};

function list(apps: ConnectedApp[]): TemplateResult {
  if (apps.length === 0) return emptyState('No connected apps', { icon: 'link', text: 'What you allow to use your account shows here.' });
  const row = ({ name, description, createDate }: ConnectedApp) =>
    html`<li>${icon('link', 'large')}<span class="qz-grow">${name}<small>${description}</small></span><span class="qz-quiet">Since ${dayText(createDate)}</span></li>`;
  return html`<ul class="qz-people">${apps.map(row)}</ul>`;
}
