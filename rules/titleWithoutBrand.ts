/**
 * The text of a product's round badge: its title without the first two characters, which are taken for the brand.
 * "岚禾审批" reads "审批"; a title of three characters or fewer stays whole.
 */
export const titleWithoutBrand = (title: string) => (title.length > 3 ? title.slice(2) : title)
