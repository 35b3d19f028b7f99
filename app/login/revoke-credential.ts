import type { Credentials } from '#contract/records/UserRecord.ts';

/** Has the service refuse the credential from now on. Out of its reach, the credential is only forgotten here. */
export async function revokeCredential(serviceUrl: string, { username, password }: Credentials): Promise<void> {
  const body = new URLSearchParams({ username, password });
  const signal = AbortSignal.timeout(3000);
  await fetch(`${serviceUrl}checkFirstLogin.jsp?logout=yes`, { method: 'POST', body, signal }).catch(() => undefined);
}
