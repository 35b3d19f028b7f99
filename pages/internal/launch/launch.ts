import { shared } from '../common/shell.ts';

const notice = document.querySelector('#notice') as HTMLElement;
if (!shared.service.url) notice.textContent = 'The service has not started. Local files can still be opened.';
