/*
 * Draws the product's icon and its name as separate pieces that can be placed side by side.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import appIcon from '../../../../../assets/brand/app-icon-256.png';
import styles from './brand.module.css';

interface BrandMarkProps {
  /** In pixels */
  size?: number;
  /** The product's own when absent. */
  src?: string;
}

/**
 * The empty `alt` makes screen readers skip the image, so a name has to stand nearby. An image
 * passed in goes without the icon's own styling.
 */
export function BrandMark({ size = 26, src }: BrandMarkProps) {
  return (
    <img
      className={src ? undefined : styles.mark}
      src={src ?? appIcon}
      width={size}
      height={size}
      alt=""
      draggable={false}
    />
  );
}

/** Decorative where the product is named already. */
export function Wordmark({ decorative = false }: { decorative?: boolean }) {
  // `undefined` drops the attribute altogether, where false would be written out as "false".
  return (
    <span className="head" aria-hidden={decorative || undefined}>
      {PRODUCT_NAME}
    </span>
  );
}
