import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { rm } from '../../files/held-files.ts';
import { noteReceived } from '../../git/received-files.ts';
import { readBrandsManifest, updateBrandsManifest } from '../../layout/brands-manifest.ts';
import type { SyncScope } from '../../layout/sync-documents.ts';
import { changeTokens } from '../../tokens/token-changes.ts';
import type { LocalCopy } from '../copy.ts';
import type { TokenWrite } from '../state/sync-file.ts';
import type { SharedDocument } from './shared-document.ts';
import type { SharedDocuments } from './shared-documents.ts';
import type { TokenPlace, TokenPlaces } from './token-scopes.ts';

type PlacedDocument = SharedDocument & { place: TokenPlace };

/**
 * Puts what is known into the documents that lack it, and answers which they were. What others save meanwhile joins in:
 * each brand's files are read once more when nobody else writes them.
 */
export async function writeDocuments(
  documents: SharedDocuments,
  { layout, find }: TokenPlaces,
  { projectRoot, replaced, refilled, stylesheets }: LocalCopy,
  mayChange = async () => {},
): Promise<SyncScope[]> {
  // The cloud may have told of documents that nobody knew here.
  for (const shared of documents.all) shared.place ??= await find(shared.scope);
  const inNews = new Set(documents.all.flatMap(({ isNews, scope }) => (isNews ? [scope.brand] : [])));
  const isBehind = (shared: SharedDocument): shared is PlacedDocument => {
    // A brand that was deleted here comes back whole, only with a change, and never among brands that the layout fixes.
    const isWanted = shared.isListed ? shared.isRead : inNews.has(shared.scope.brand) && layout.fixedBrands === null;
    return shared.place !== null && isWanted && (shared.changes().length > 0 || !shared.isInOrder());
  };
  const due = documents.all.filter(isBehind);
  if (due.length > 0) await mayChange();
  /** By brand. */
  const writes = new Map<string, TokenWrite[]>();
  const note = (brand: string, own: SharedDocument[]) =>
    writes.set(
      brand,
      own.flatMap((shared) => shared.writes()),
    );
  const gone = new Set<string>();
  const byBrand = Map.groupBy(due, ({ scope }) => scope.brand);
  for (const [brand, own] of byBrand) note(brand, own);
  const lost = due.filter(({ isLost }) => isLost);
  if (lost.length > 0) {
    documents.noteWrites([...writes.values()].flat());
    documents.save();
    // Nobody could read the brand's tokens.
    for (const { place } of lost) {
      await rm(place.path);
      refilled.add(place.path);
    }
  }

  for (const [brand, own] of byBrand) {
    const changes = async () => {
      const isListed = own.some((shared) => shared.isListed);
      const { brands } = await readBrandsManifest(layout);
      // Somebody has deleted the brand while the cloud was asked.
      if (isListed && !brands.includes(brand)) {
        gone.add(brand);
        return [];
      }
      for (const shared of own) {
        documents.edit(shared, await shared.readAgain());
        if ((shared.isUnsure || !isListed) && shared.replaces()) await replaced.keep(shared.place.path);
      }
      note(brand, own);
      if (!isListed) {
        await listBrand(layout, brand);
        for (const shared of own) documents.expect(shared);
      }
      // From here on the next pass can tell what is half written from an edit.
      documents.noteWrites([...writes.values()].flat());
      stylesheets.areOld = true;
      documents.save();
      const come = own.flatMap((shared) => shared.writes().map((write) => ({ write, path: shared.place.path })));
      await noteReceived(
        projectRoot,
        come.map(({ write, path }) => ({ path, token: write.path, value: write.to, was: write.from })),
      );
      return own.flatMap((shared) => shared.changes().map((change) => ({ ...shared.place.place, ...change })));
    };
    const order = () => own.map((shared) => ({ ...shared.place.place, paths: shared.order() }));
    const saved = await changeTokens(layout, brand, changes, { order, keepSaved: replaced.take });
    if (!saved.ok) throw new Error(`There is no place for ${saved.clashes.join(', ')} in the tokens of "${brand}".`);
    writes.delete(brand);
  }
  documents.noteWrites([]);
  for (const shared of documents.all)
    if (shared.isRead && !due.includes(shared as PlacedDocument)) documents.rest(shared);
  return due.map(({ scope }) => scope).filter(({ brand }) => !gone.has(brand));
}

async function listBrand(layout: TokenLayout, brand: string): Promise<void> {
  await updateBrandsManifest(layout, ({ active, brands }) => ({
    active,
    brands: [...new Set([...brands, brand])],
  }));
}
