/** The brands of a project as the interface sees them. */
export interface BrandList {
  active: string;
  /** In the order in which they were added. */
  brands: string[];
  /** The configuration fixes them: they can be switched, neither created nor deleted. */
  locked: boolean;
}
