import { useState } from 'react';
import { APP_ORIGIN } from '#shared/app-origin.ts';
import styles from './site-avatar.module.css';

interface SiteAvatarProps {
  siteUid: string;
  name: string;
  /** The length of its sides in pixels */
  size?: number;
  /** Shows the site's own icon once it has loaded; many sites have none. */
  favicon?: boolean;
}

/** Stands for a site in a list, beside its name: screen readers pass over it. */
export function SiteAvatar({ siteUid, name, size = 28, favicon = false }: SiteAvatarProps) {
  /** Whose icon has loaded: one of another site counts no more. */
  const [loaded, setLoaded] = useState<string | null>(null);
  const icon = `${APP_ORIGIN}/media/favicon/${encodeURIComponent(siteUid)}?fallback=none`;
  return (
    <span
      className={styles.avatar}
      style={{ width: size, height: size, fontSize: Math.max(10, Math.round(size * 0.38)) }}
      data-icon={favicon && loaded === siteUid ? 'loaded' : undefined}
      aria-hidden
    >
      <span>{initials(name)}</span>
      {favicon && (
        <img
          key={siteUid}
          src={icon}
          alt=""
          loading="lazy"
          onLoad={() => setLoaded(siteUid)}
          onError={() => setLoaded(null)}
        />
      )}
    </span>
  );
}

/** The initials of the first two words, whatever script they are in. */
export function initials(name: string): string {
  const words = name.trim().split(/\s+/u).slice(0, 2);
  return words
    .map((word) => [...word][0] ?? '•')
    .join('')
    .toUpperCase();
}
