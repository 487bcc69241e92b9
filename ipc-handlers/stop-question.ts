import type { Desktop } from './serve.ts';

/** Asks before the agent's work is ended by something else than its own "Stop". */
export async function mayStopAgent({ shell, window }: Desktop): Promise<boolean> {
  const { button } = await shell.showMessageBox(
    {
      kind: 'question',
      title: 'The agent is still at work. Stop it?',
      message: 'What it has already changed stays in your files.',
      detail: 'Your request will stand in its field again. The rest of the conversation ends here.',
      buttons: ['Let it work', 'Stop the agent'],
      defaultButton: 0,
      cancelButton: 0,
    },
    window,
  );
  return button === 1;
}
