/*
 * Draws the product's icon and its name as two separate pieces.
 */
import { PRODUCT_NAME } from '#shared/brand.ts';
import appIcon from '../../../../../assets/brand/app-icon-256.png';

interface BrandMarkProps {
  /** In pixels */
  size?: number;
  src?: string;
}

export function BrandMark({ size = 26, src = appIcon }: BrandMarkProps) {
  // The empty alt makes the image decorative to screen readers, so the name has to come from text
  // beside it.
  return <img src={src} width={size} height={size} alt="" draggable={false} />;
}

/** Decorative where the product is named already. */
export function Wordmark({ decorative = false }: { decorative?: boolean }) {
  return (
    <span className="head" aria-hidden={decorative || undefined}>
      {PRODUCT_NAME}
    </span>
  );
}
