// First, because it says which layer of styles wins.
import './styles/ground.css';

import { createRoot } from 'react-dom/client';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { App } from './app.tsx';
import { loadTheRest } from './loaded-later.ts';

document.title = PRODUCT_NAME;
const container = document.getElementById('root');
if (!container) throw new Error('Root container #root is missing.');
createRoot(container).render(<App />);
loadTheRest();
