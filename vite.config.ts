import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vitest/config'

const src = fileURLToPath(new URL('./src', import.meta.url))

export default defineConfig({
  plugins: [react(), tailwindcss()],
  resolve: { alias: { '@': src } },
  build: { outDir: 'dist/client', emptyOutDir: true, manifest: true, target: 'es2023' },
  test: {
    include: ['src/**/*.test.{ts,tsx}', 'backend/**/*.test.ts', 'scripts/**/*.test.ts'],
    globalSetup: ['backend/testing/prepare.ts'],
    testTimeout: 60_000,
    hookTimeout: 120_000,
  },
})
