/*
 * Shows the text held in the notice store as a modal dialog, and sets that text to null when the
 * dialog or its OK button closes it.
 */
import { Button, ModalDialog } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { notice } from '../workspace/notice.ts';

/** Tells what no screen of its own shows, mostly a failure. */
export function NoticeDialog() {
  const { text, title } = useStore(notice, (now) => now);
  const close = () => notice.set({ text: null });
  // Null alone means nothing to tell.
  if (text === null) return null;
  return (
    <ModalDialog
      title={title}
      width={480}
      onClose={close}
      footer={
        <Button size="small" onClick={close}>
          OK
        </Button>
      }
    >
      <p>{text}</p>
    </ModalDialog>
  );
}
