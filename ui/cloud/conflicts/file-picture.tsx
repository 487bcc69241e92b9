import './file-picture.css';
import type { FileContent } from '../../../common/sync/components.ts';

/** What isn't a text: a picture, or the size of what nobody can show. */
export function FilePicture({ content, alt }: { content: FileContent; alt: string }) {
  const address = typeof content === 'string' ? '' : content.address;
  if (address.startsWith('data:image/')) return <img className="file-picture" src={address} alt={alt} />;
  const kilobytes = Math.ceil(((address.length - address.indexOf(',')) * 3) / 4 / 1024);
  return <p className="file-picture__note">This file can’t be shown here ({kilobytes} KB).</p>;
}
