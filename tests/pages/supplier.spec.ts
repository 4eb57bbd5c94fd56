/*
 * Declares the tests that tour every surface in supplier mode.
 */
import { testEveryPage } from './every-page.ts'

testEveryPage('supplier')
