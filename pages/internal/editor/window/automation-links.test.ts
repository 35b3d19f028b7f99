import { expect, test } from 'vitest';
import { automationHash, parseAutomationLink } from './automation-links.ts';

test.each<[string, unknown]>([
  ['', null],
  ['#/automationsx', null],
  ['#/automations/%E0%A4%A', null],
  ['#/automations', {}],
  ['#/automations//', {}],
  ['#/automations/templates', { tab: 'quazel' }],
  ['#/automations/templates/team', { tab: 'team' }],
  ['#/automations/templates/other', { tab: 'quazel' }],
  ['#/automations/template', {}],
  ['#/automations/template/a%2Fb', { template: 'a/b' }],
  ['#/automations/abc?from=mail', { id: 'abc' }],
  ['#/automations?from=mail', {}],
  ['#/automations/new', { view: 'new' }],
  ['#/automations/apps', { view: 'apps' }],
  [automationHash(['a b/c', 'history']), { id: 'a b/c', history: true }],
])('the address %s leads to %j', (hash, link) => expect(parseAutomationLink(hash)).toEqual(link));
