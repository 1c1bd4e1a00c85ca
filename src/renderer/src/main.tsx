import { createRoot } from 'react-dom/client';
import { PRODUCT_NAME } from '#shared/brand.ts';
import { App } from './app.tsx';
import './styles/ground.css';

document.title = PRODUCT_NAME;
const container = document.getElementById('root');
if (!container) throw new Error('Root container #root is missing.');
createRoot(container).render(<App />);
