/** The service's own pages have one form each: it stays as typed until the service has taken it. */
const form = document.querySelector('form') as HTMLFormElement;
const message = form.querySelector('[role="alert"]') as HTMLElement;
const button = form.querySelector('button') as HTMLButtonElement;

form.querySelector('input')?.focus();

form.addEventListener('submit', async (event) => {
  event.preventDefault();
  message.textContent = '';
  button.disabled = true;
  message.textContent = await send();
  button.disabled = false;
  if (!message.textContent) showDone();
});

/** Answers what is wrong, or nothing. */
async function send(): Promise<string> {
  const fields = new URLSearchParams(location.search);
  for (const [name, value] of new FormData(form)) fields.set(name, String(value));
  try {
    const response = await fetch(form.action, { method: 'POST', body: fields });
    return response.ok ? '' : await response.text();
  } catch {
    return 'The service does not answer. Try again.';
  }
}

/** Where a problem would show, the last sentence takes the place of the fields, and is read out. */
function showDone(): void {
  for (const element of form.querySelectorAll('label, button')) element.remove();
  message.classList.remove('qz-error');
  message.textContent = form.dataset.done ?? '';
}

export {};
