import type { TokenLayout } from '../../../common/tokens/token-layout.ts';
import { readBrandsManifest, updateBrandsManifest } from '../../layout/brands-manifest.ts';
import type { SyncScope } from '../../layout/sync-documents.ts';
import { changeTokens } from '../../tokens/token-changes.ts';
import type { LocalCopy } from '../copy.ts';
import type { TokenWrite } from '../state/sync-file.ts';
import type { TokenCopies } from './token-copies.ts';
import type { TokenCopy } from './token-copy.ts';
import type { TokenPlace, TokenPlaces } from './token-scopes.ts';

type PlacedCopy = TokenCopy & { place: TokenPlace };

/**
 * Puts what is known into the documents that lack it, and answers which they were. What others save meanwhile joins in:
 * each brand's files are read once more when nobody else writes them.
 */
export async function writeCopies(
  copies: TokenCopies,
  { layout, find }: TokenPlaces,
  { replaced, stylesheets }: LocalCopy,
  mayChange = async () => {},
): Promise<SyncScope[]> {
  // The cloud may have told of documents that nobody knew here.
  for (const copy of copies.all) copy.place ??= await find(copy.scope);
  const isBehind = (copy: TokenCopy): copy is PlacedCopy => {
    // A brand that was deleted here comes back only with a change, and never among brands that the layout fixes.
    const isWanted = copy.isListed ? copy.isRead : copy.isNews && layout.fixedBrands === null;
    return copy.place !== null && isWanted && (copy.changes().length > 0 || !copy.isInOrder());
  };
  const due = copies.all.filter(isBehind);
  if (due.length > 0) await mayChange();
  /** By brand. */
  const writes = new Map<string, TokenWrite[]>();
  const note = (brand: string, own: TokenCopy[]) =>
    writes.set(
      brand,
      own.flatMap((copy) => copy.writes()),
    );
  const gone = new Set<string>();
  const byBrand = Map.groupBy(due, ({ scope }) => scope.brand);
  for (const [brand, own] of byBrand) note(brand, own);

  for (const [brand, own] of byBrand) {
    const changes = async () => {
      const isListed = own.some((copy) => copy.isListed);
      const { brands } = await readBrandsManifest(layout.brandsManifestPath, layout);
      // Somebody has deleted the brand while the cloud was asked.
      if (isListed && !brands.includes(brand)) {
        gone.add(brand);
        return [];
      }
      for (const copy of own) {
        copies.edit(copy, await copy.readAgain());
        if ((copy.isUnsure || !isListed) && copy.replaces()) await replaced.keep(copy.place.path);
      }
      note(brand, own);
      if (!isListed) await listBrand(layout, brand);
      // From here on the next pass can tell what is half written from an edit.
      copies.noteWrites([...writes.values()].flat());
      stylesheets.areOld = true;
      copies.save();
      return own.flatMap((copy) => copy.changes().map((change) => ({ ...copy.place.place, ...change })));
    };
    const order = () => own.map((copy) => ({ ...copy.place.place, paths: copy.order() }));
    const saved = await changeTokens(layout, brand, changes, { order });
    if (!saved.ok) throw new Error(`There is no place for ${saved.clashes.join(', ')} in the tokens of "${brand}".`);
    writes.delete(brand);
  }
  copies.noteWrites([]);
  for (const copy of copies.all) if (copy.isRead && !due.includes(copy as PlacedCopy)) copies.rest(copy);
  return due.map(({ scope }) => scope).filter(({ brand }) => !gone.has(brand));
}

async function listBrand(layout: TokenLayout, brand: string): Promise<void> {
  await updateBrandsManifest(layout.brandsManifestPath, layout, ({ active, brands }) => ({
    active,
    brands: [...new Set([...brands, brand])],
  }));
}
