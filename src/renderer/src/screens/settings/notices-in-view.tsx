import { NoticeBanners } from '../../components/pieces/notice-banners.tsx';
import styles from './notices-in-view.module.css';

/** What came of an act stays in view, however far down it was done. */
export function NoticesInView() {
  return (
    <div className={styles.notices}>
      <NoticeBanners />
    </div>
  );
}
