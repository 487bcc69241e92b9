/** Cascade layers: a later one counts more than an earlier one, and what lies in none counts most. */
export class Layer {
  /** Later is stronger; for what is marked as important it is the other way round. Known once all sheets are read. */
  rank = 0;
  readonly #inner = new Map<string | symbol, Layer>();

  /** By its name, which may lead through several layers. One without a name is always another. */
  at(name: string): Layer {
    const names = name ? name.split('.') : [Symbol('nameless')];
    return names.reduce((layer: Layer, one) => {
      const inner = layer.#inner.get(one) ?? new Layer();
      layer.#inner.set(one, inner);
      return inner;
    }, this);
  }

  /** What lies in a layer itself counts more than what its own layers hold. */
  number(next = 0): number {
    const last = [...this.#inner.values()].reduce((place, layer) => layer.number(place), next);
    this.rank = last;
    return last + 1;
  }
}
