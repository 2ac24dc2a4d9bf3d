import { Component, type ErrorInfo, type ReactNode } from 'react';

import './crash-screen.css';

interface CrashState {
  readonly error: Error | null;
  /** The first lines of where in the screen it happened. */
  readonly where: string;
}

const calm: CrashState = { error: null, where: '' };

/** Stands around a window's screens. When one of them fails to draw, it says so and offers a way on. */
export class CrashScreen extends Component<{ readonly children: ReactNode }, CrashState> {
  override state = calm;

  static getDerivedStateFromError(error: unknown): Partial<CrashState> {
    return { error: error instanceof Error ? error : new Error(String(error)) };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    console.error('[vesk] 화면을 그리다 멈췄습니다', error);
    const lines = (componentStack ?? '').trim().split('\n');
    this.setState({ where: lines.slice(0, 4).join('\n') });
  }

  override render(): ReactNode {
    const { error, where } = this.state;
    if (!error) return this.props.children;
    return (
      <main className="vk-crash">
        <div className="vk-fail" role="alert">
          <h1>화면을 그리다 멈췄어요</h1>
          <p>다시 시도해도 같으면 다시 불러와 주세요.</p>
          <pre>{[error.message, where].filter(Boolean).join('\n\n')}</pre>
          <div className="vk-actions">
            <button type="button" className="vk-button" onClick={() => this.setState(calm)}>
              다시 시도
            </button>
            <button
              type="button"
              className="vk-button is-primary"
              onClick={() => location.reload()}
            >
              다시 불러오기
            </button>
          </div>
        </div>
      </main>
    );
  }
}
