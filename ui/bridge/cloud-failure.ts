import { failureText } from '../../common/text/failure-text.ts';

/** How a request's failure ends when the cloud has answered with a number alone. */
const NUMBER_ALONE = / failed \((\d{3})\)$/;

/** What a request to the cloud has failed with, for a designer; what tells a developer more comes last. */
export function cloudFailureText(error: unknown): string {
  const text = failureText(error);
  const [, status] = NUMBER_ALONE.exec(text) ?? [];
  return status ? `${adviceFor(Number(status))} (${text})` : text;
}

function adviceFor(status: number): string {
  if (status === 401) return 'Your Corvalen session has ended. Sign out and sign in again.';
  if (status === 403) return 'Your team doesn’t let you do this. Ask its owner.';
  if (status === 404)
    return 'The cloud doesn’t have this any more. “Check now” on the Releases page shows what is there.';
  return 'The cloud has a problem right now. Try again in a few minutes.';
}
