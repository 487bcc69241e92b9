import { Button, ModalDialog } from '../kit/kit.ts';
import { useStore } from '../store/store.ts';
import { notice } from '../workspace/notice.ts';

/** Tells of a failure that no screen of its own shows. */
export function NoticeDialog() {
  const text = useStore(notice, (now) => now.text);
  const close = () => notice.set({ text: null });
  if (text === null) return null;
  return (
    <ModalDialog
      title="That didn’t work"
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
