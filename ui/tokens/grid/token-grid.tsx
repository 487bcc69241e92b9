/*
 * Shows one layer's tokens a category at a time: navigation over the categories, the rows of the
 * active one, and buttons that open the dialog for a new token. The tokens come in already
 * searched, and changes go out through the callbacks together with the layer they belong to. Kept
 * here are only the chosen category, the category a new token is being added to and the path added
 * last. An addition sets the category and the path together, so that the rows that show next are
 * the ones that hold the new token and can scroll to it.
 */
import './token-grid.css';
import { Plus, SwatchBook } from 'lucide-react';
import { type ReactNode, useMemo, useState } from 'react';
import { layersBelow, type TokenLayers } from '../../../common/tokens/token-layers.ts';
import {
  categoryOf,
  type FlatToken,
  groupTokensByCategory,
  type TokenLeaf,
} from '../../../common/tokens/token-tree.ts';
import { Button, EmptyState, Icon } from '../../kit/kit.ts';
import { AddTokenDialog } from '../dialogs/add-token-dialog.tsx';
import { CategoryNavigation } from './category-navigation.tsx';
import { TokenGridRow } from './token-grid-row.tsx';
import type { TokenModeView } from './token-mode-view.ts';
import { TokenRows } from './token-rows.tsx';

export interface TokenGridProps {
  /** The layer's tokens that the search has left. */
  tokens: readonly FlatToken[];
  layer: string;
  /** As the mode shown has them. */
  layers: TokenLayers;
  view?: TokenModeView | undefined;
  searchQuery: string;
  /** Shown when the search has left nothing. */
  elsewhere: ReactNode;
  /** The paths that have changed since the last save. */
  unsaved: ReadonlySet<string>;
  /** Why a new token can't stand at a path; null when it can. */
  whyRefused: (path: string) => string | null;
  onUpdate: (layer: string, path: string, token: TokenLeaf) => void;
  onDelete: (layer: string, path: string) => void;
  onAdd: (layer: string, path: string, token: TokenLeaf) => void;
}

export function TokenGrid({ tokens, layer, layers, view, searchQuery, elsewhere, unsaved, ...rest }: TokenGridProps) {
  const { whyRefused, onUpdate, onDelete, onAdd } = rest;
  const categories = useMemo(() => groupTokensByCategory(tokens), [tokens]);
  const [chosen, setChosen] = useState('');
  /** The category that a new token is being added to; the empty text for one of its own. */
  const [addingTo, setAddingTo] = useState<string | null>(null);
  // Handed to the rows as the one to bring into sight. It stays set after that, until another
  // token is added.
  const [added, setAdded] = useState<string | null>(null);
  // The choice is checked at each render and not reset: when a search or another layer lacks the
  // chosen category, the first one shows, and the choice counts again once its category is back.
  // With no tokens at all this is the empty text.
  const category = categories.has(chosen) ? chosen : ([...categories.keys()][0] ?? '');
  const below = layersBelow(layers, layer).length;
  // No layer below gives the raw class, two or more give the chained one, and exactly one adds
  // nothing. The leading space is needed, since the text is joined to a class name.
  const references = below === 0 ? ' token-grid__tokens--raw' : below > 1 ? ' token-grid__tokens--chained' : '';
  // An empty list rules out adding only when a search has emptied it; the empty state then shows
  // `elsewhere` in place of the button, as it does in another mode.
  const canAdd = !view && (tokens.length > 0 || !searchQuery);

  const addButton = (text: string, to: string) => (
    <Button
      variant="ghost"
      size="small"
      leadingIcon={<Icon icon={Plus} size="small" />}
      onClick={() => setAddingTo(to)}
    >
      {text}
    </Button>
  );
  return (
    <div className="token-grid">
      {tokens.length === 0 ? (
        <EmptyState
          className="token-grid__empty"
          size="small"
          icon={SwatchBook}
          title="No tokens found"
          description={
            searchQuery ? `Nothing in this layer matches “${searchQuery}”.` : 'This layer has no tokens yet.'
          }
          actions={canAdd ? addButton('Add token', '') : elsewhere}
          announce
        />
      ) : (
        <>
          <CategoryNavigation categories={categories} active={category} onSelect={setChosen} />
          <div className={`token-grid__tokens${references}`}>
            <TokenRows key={`${layer} ${category}`} tokens={categories.get(category) ?? []} target={added}>
              {({ path, token }) => (
                <TokenGridRow
                  path={path}
                  token={token}
                  layer={layer}
                  layers={layers}
                  view={view}
                  isUnsaved={unsaved.has(path)}
                  onUpdate={onUpdate}
                  onDelete={onDelete}
                />
              )}
            </TokenRows>
            {canAdd && (
              <div className="token-grid__foot">
                {addButton('Add token', category)}
                {addButton('New category', '')}
              </div>
            )}
            {/* Another mode can't have tokens of its own, and says so where one looks for the button. */}
            {view?.editable && <div className="token-grid__foot">{whyRefused(category)}</div>}
          </div>
        </>
      )}
      {addingTo !== null && (
        <AddTokenDialog
          category={addingTo}
          isFirst={tokens.length === 0}
          whyRefused={whyRefused}
          layer={layer}
          layers={layers}
          onAdd={(path, token) => {
            onAdd(layer, path, token);
            // If the category is new as well, it isn't in `categories` until the parent passes the
            // tokens down again. Until then the first category shows, and after that this choice
            // takes hold by itself.
            setChosen(categoryOf(path));
            setAdded(path);
          }}
          onClose={() => setAddingTo(null)}
        />
      )}
    </div>
  );
}
