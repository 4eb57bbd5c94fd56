/// <reference types="vitest/config" />
import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { firstScreenChunks } from './scripts/first-screen-chunks.ts'
import { preloadHints } from './scripts/preload-hints.ts'
import { testWorkers } from './scripts/test-workers.ts'

const src = fileURLToPath(new URL('./src', import.meta.url))

// The tests' processes write numbers and dates alike on every machine.
if (process.env.VITEST) process.env.LC_ALL = 'en_US.UTF-8'

export default defineConfig(({ isSsrBuild }) => ({
  plugins: [react(), tailwindcss(), preloadHints()],
  resolve: { alias: { '@': src } },
  build: {
    outDir: isSsrBuild ? 'dist/first-view' : 'dist/client',
    emptyOutDir: true,
    copyPublicDir: !isSsrBuild,
    manifest: !isSsrBuild,
    minify: true,
    target: 'es2023',
    rolldownOptions: {
      output: { codeSplitting: isSsrBuild ? false : { groups: [firstScreenChunks()] } },
    },
  },
  // The view that the server writes is one file, which loads sooner than the packages that it takes its parts from.
  ssr: { noExternal: true },
  define: isSsrBuild ? { 'process.env.NODE_ENV': JSON.stringify('production') } : {},
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'backend/**/*.test.ts', 'scripts/**/*.test.ts'],
    globalSetup: ['backend/testing/prepare.ts'],
    setupFiles: ['backend/testing/wait-timeout.ts'],
    maxWorkers: testWorkers(),
    // Each file compiles the embedded database anew, and ends before optimising most of it would pay off.
    execArgv: ['--wasm-tiering-budget=200000000'],
    testTimeout: 60_000,
    hookTimeout: 120_000,
  },
}))
