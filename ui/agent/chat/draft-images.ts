import { useAttachmentsTo } from '../../inspiration/use-image-attachments.ts';
import { useStore } from '../../store/store.ts';
import { requestDraft } from '../../workspace/request-draft.ts';

/** The images that go along with the next request to the agent, wherever its words are typed. */
export const useDraftImages = () =>
  useAttachmentsTo(
    useStore(requestDraft, (now) => now.images),
    (change) => requestDraft.set({ images: change(requestDraft.get().images) }),
  );
