/*
 * Catches an error thrown while the screen inside it renders, and shows a failure message in its
 * place.
 */
import { Component, type ReactNode } from 'react';
import { FailedState } from '../components/pieces/section-state.tsx';

interface ScreenBoundaryProps {
  children: ReactNode;
}

/** Keeps the rest of the window standing when a screen can't be drawn. */
export class ScreenBoundary extends Component<ScreenBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override render() {
    // The flag stays set until the owner retries. The children are then mounted afresh, and an
    // error thrown again brings the message back.
    if (!this.state.hasFailed) return this.props.children;
    return (
      <FailedState
        title="This screen could not be shown"
        error={{ message: 'Something in it went wrong. The other screens still work.' }}
        onRetry={() => this.setState({ hasFailed: false })}
      />
    );
  }
}
